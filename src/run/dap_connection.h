#pragma once

#include <QtNetwork/QTcpSocket>

#include "base/ordered_json.h"

// The line to the debug server, which listens on this machine. Requests are numbered, so that each
// reply finds who has asked.
class DapConnection : public QObject {
  Q_OBJECT
 public:
  // The server's whole answer: "success", then "body" or "message".
  using Reply = std::function<void(const Json& reply)>;

  DapConnection();

  void connect_to(int port);
  // The number and the type are added to the message.
  void doRequest(JsonObject msg, const Reply& reply = {});
  // Nobody gets a reply any more.
  void close_connection();
  void reset_connection();

 signals:
  void connected();
  // The server doesn't listen yet, or has gone.
  void refused();
  void event_told(const QString& event, const Json& body);

 private:
  void sendMessage(const JsonObject& msg);
  void acknowledge_at_once();
  void recvMessage();
  // The first one that has come whole.
  std::optional<QByteArray> take_message();

  QTcpSocket mysocket_;
  int port_ = 0;
  int msg_id_;
  QByteArray received_;
  QHash<int, Reply> replies_;  // by the number of the request
};
