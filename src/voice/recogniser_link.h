#pragma once

#include <QPointer>
#include <QQueue>
#include <QTimer>
#include <memory>
#include <optional>

#include "base/fifo_reader.h"

class QSocketNotifier;

// The way in for what a recogniser has heard: a named pipe of this program's own, into which it
// writes a line for each utterance.
class RecogniserLink : public QObject {
  Q_OBJECT
 public:
  RecogniserLink();
  ~RecogniserLink() override;

  // Makes the pipe in this folder, in the background, and clears away those of programs that have
  // ended without doing so.
  void open_pipe(const QString& folder);
  static QString pipe_path(const QString& folder);

 signals:
  // One at a time, so that each can be painted before the next one comes.
  void heard(const QString& utterance);
  // Nobody writes any more, and all was handed over.
  void ended();

 private:
  void begin_reading(Result<std::unique_ptr<FifoReader>> reader);
  void read_lines();
  void check_queue_for_voice_input();

  QString fifo_path_;
  std::unique_ptr<FifoReader> reader_;
  QPointer<QSocketNotifier> notifier_;
  QByteArray unfinished_line_;
  QQueue<std::optional<QString>> queue_;  // none: the writer has closed the pipe
  QTimer next_utterance_;
};
