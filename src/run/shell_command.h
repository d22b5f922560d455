#pragma once

#include <QDeadlineTimer>
#include <QProcess>
#include <QSocketNotifier>
#include <QStringDecoder>
#include <memory>

// One command line in a shell, with all that it starts. It gets no input, and waits when it prints
// faster than its output is taken. Deletes itself when nothing of it runs any more.
class ShellCommand : public QObject {
  Q_OBJECT
 public:
  explicit ShellCommand(QObject* parent);
  ~ShellCommand() override;

  void start(const QString& command, const QString& folder);
  // False as soon as the shell has ended, also when programs go on in the background.
  bool is_running() const { return process_.state() != QProcess::NotRunning; }
  // Asks all to end. Who still runs three seconds later is killed.
  void end();

 signals:
  void printed(const QString& text);
  void failed(const QString& reason);  // it did not start
  void finished();

 private:
  void read_output();
  void close_output();
  void wait_for_background(QDeadlineTimer deadline) const;
  void signal_all(int signal) const;

  QProcess process_;
  qint64 group_ = 0;  // of the shell and what it starts
  int output_ = -1;
  std::unique_ptr<QSocketNotifier> output_notifier_;
  QStringDecoder decoder_{QStringDecoder::Utf8};  // for all: reads end within characters
};
