#pragma once

#include <QtNetwork/QTcpServer>
#include <QtNetwork/QTcpSocket>

#include "base/ordered_json.h"

// The line to the debug server, which calls from within the user's program. Requests are numbered,
// so that each reply finds who has asked.
class DapConnection : public QObject {
  Q_OBJECT
 public:
  // The server's whole answer: "success", then "body" or "message".
  using Reply = std::function<void(const Json& reply)>;

  DapConnection();
  ~DapConnection() override { close_connection(); }

  // Waits for the server on the port that it returns. Whoever calls without the token is refused:
  // other users of this machine can, too.
  int wait_for_server(const QString& access_token);
  // The number and the type are added to the message.
  void doRequest(JsonObject msg, const Reply& reply = {});
  // Nobody gets a reply any more.
  void close_connection();

 signals:
  void connected();
  void server_gone();
  void event_told(const QString& event, const Json& body);

 private:
  void take_call();
  void check_caller(const Json& reply);
  void take_end();
  void sendMessage(const JsonObject& msg);
  void acknowledge_at_once();
  void recvMessage();
  // The first one that has come whole.
  std::optional<QByteArray> take_message();

  QTcpServer listener_;  // until the server has come
  QString access_token_;
  QTcpSocket* mysocket_ = nullptr;  // belongs to the listener
  int msg_id_;
  QByteArray received_;
  QHash<int, Reply> replies_;  // by the number of the request
};
