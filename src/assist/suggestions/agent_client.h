#pragma once

#include <QDeadlineTimer>
#include <QProcess>
#include <QTimer>
#include <QUrl>
#include <optional>

#include "base/ui_text.h"

class Json;

// The conversation with the completion agent, a program that the user has installed: one line of
// JSON for each message. It ends with the client.
class CompletionAgentClient : public QObject {
  Q_OBJECT
 public:
  // An agent that has no connection to its service for so long gets none; one that doesn't say that
  // it is done is asked again after a while.
  explicit CompletionAgentClient(
      QObject* parent = nullptr, std::chrono::milliseconds patience = std::chrono::seconds(15),
      std::chrono::milliseconds longest_answer = std::chrono::milliseconds(1850));
  ~CompletionAgentClient() override;

  // Returns at once; what goes wrong is told by `failed`.
  void start_binary();
  bool is_running() const { return process_ != nullptr; }
  // Nothing is sent and nothing is told from now on. Returns at once.
  void stop_binary();
  // The same, and waits until the process is gone.
  void close(QDeadlineTimer deadline);

  struct Request {
    int state_id = 0;
    qsizetype offset = 0;  // of the text cursor, in bytes of the content
    QString path;
    QString content;
  };
  // When the agent is done with the last one. Of several that wait, only the newest is sent.
  void send(const Request& request);

 signals:
  void connected();
  // All that the agent has written for a request so far.
  void answered(int state_id, const QString& text);
  // A new user has to open this address first.
  void activation_wanted(const QUrl& address);
  void failed(const UiText& reason);

 private:
  void greet(const QString& agent);
  void read_lines();
  void take_line(const QByteArray& line);
  void take_items(const Json& items);
  void send_next();
  void fail(const UiText& reason);

  // With one run of the agent.
  struct Conversation {
    bool is_connected = false;
    QUrl activation_address;
    std::optional<Request> waiting;
    int state_id = 0;  // of the last request that was sent
    QString answer;    // to it
    bool answer_is_complete = false;
    int unreadable_lines = 0;  // one after the other
    QDeadlineTimer second;
    qsizetype bytes_in_second = 0;
  };
  Conversation conversation_;
  QProcess* process_ = nullptr;  // Those that were told to end are children of the client, too.
  QTimer connecting_;
  QTimer answering_;
};
