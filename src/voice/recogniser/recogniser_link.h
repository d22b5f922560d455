#pragma once

#include <QDeadlineTimer>
#include <QPointer>
#include <QQueue>
#include <QTimer>
#include <memory>
#include <optional>

#include "base/fifo_reader.h"
#include "base/ui_text.h"

class ListenerProcess;
class QSocketNotifier;

// The way in for what a recogniser has heard, a line for each utterance: from the program's own
// listener, and from a named pipe into which any other one can write.
class RecogniserLink : public QObject {
  Q_OBJECT
 public:
  RecogniserLink();
  ~RecogniserLink() override;

  // Makes the pipe in this folder, in the background, and clears away those of programs that have
  // ended without doing so.
  void open_pipe(const QString& folder);
  static QString pipe_path(const QString& folder);

  // Starts the listener with these arguments. When it breaks down, it is started again, unless that
  // has happened a short while ago.
  void launch_recognizer(const QStringList& arguments);
  void stop_recognizer();
  bool is_listening() const { return listener_; }
  // Tells the listener what it is to do, such as "listen" for "commands". One that is started later
  // is told the last of each kind.
  void tell(const QString& order, const QString& words);
  // The last sample of this word was a mistake.
  void forget(const QString& word);

 signals:
  // One at a time, so that each can be painted before the next one comes. `alternatives` are words
  // that sound alike.
  void heard(const QString& utterance, const QStringList& alternatives);
  // Nobody writes any more, and all was handed over.
  void ended();

  // What only the listener tells:
  void sample_count_told(const QString& word, int count);
  void started_again();
  void complained(const UiText& sentence);  // to the user

 private:
  struct Utterance {
    QString text;
    QStringList alternatives;
  };
  static std::optional<Utterance> utterance_in(const QByteArray& line);
  void take_line(const QByteArray& line);
  void start_listener();
  void listener_ended(bool broke_down);
  void begin_reading(Result<std::unique_ptr<FifoReader>> reader);
  void read_lines();
  void check_queue_for_voice_input();

  QString fifo_path_;
  std::unique_ptr<FifoReader> reader_;
  QPointer<QSocketNotifier> notifier_;
  QByteArray unfinished_line_;
  QQueue<std::optional<Utterance>> queue_;  // none: the writer has ended
  QTimer next_utterance_;

  ListenerProcess* listener_ = nullptr;
  QStringList arguments_;          // with which it was started
  QMap<QString, QString> orders_;  // that it has got
  QDeadlineTimer may_start_again_;
};
