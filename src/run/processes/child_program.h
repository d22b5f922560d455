#pragma once

#include <QDeadlineTimer>
#include <QProcess>
#include <QTimer>
#include <memory>

#include "base/ui_text.h"
#include "run/processes/detached_processes.h"
#include "run/processes/program_output.h"

// A program with all that it starts. It never waits for the window, and the window never for it:
// its output is read on a thread of its own. Deletes itself when nothing of it runs any more.
class ChildProgram : public QObject {
  Q_OBJECT
 public:
  struct Command {
    QString program;
    QStringList arguments = {};
    QString folder = {};
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    QString report_file = {};     // read while the program runs
    bool takes_input = false;     // else it finds its input at the end
    bool asks_questions = false;  // then they are looked for in what it prints
  };

  explicit ChildProgram(QObject* parent);
  // Ends what still runs, within three seconds of end().
  ~ChildProgram() override;

  void start(const Command& command);
  // False as soon as the program itself has ended, also when others go on in the background.
  bool is_running() const { return process_.state() != QProcess::NotRunning; }
  // False when the program's input is closed.
  bool write(const QByteArray& input);
  // What is written next is a password, which nobody is to see.
  bool awaits_password() const { return awaits_password_; }
  void close_input() { process_.closeWriteChannel(); }
  // Asks all to end. Who still runs three seconds later is killed.
  void end();
  bool was_stopped() const { return patience_.has_value(); }  // end() was called
  // These two take what finished() tells.
  bool has_failed(int exit_code, int signal) const {
    return !was_stopped() && (exit_code != 0 || signal > 0);
  }
  // How its output ends.
  UiText end_line(int exit_code, int signal) const;
  // Since end(), until none of them runs any more and finished() has told of it.
  bool is_ending();

 signals:
  void started();
  void failed(const QString& reason);  // it did not start
  void printed(const ProgramOutput& output);
  // After all that it has printed and reported. A program that was killed has the signal's number.
  void finished(int exit_code, int signal);

 private:
  void take_output();
  void delete_when_over();
  bool group_lives();
  bool anybody_lives() { return group_lives() || detached_.live(); }
  void signal_all(int signal);

  QProcess process_;
  pid_t group_ = 0;             // of the program and what it starts; 0 when all have ended
  DetachedProcesses detached_;  // since end()
  std::unique_ptr<ProgramOutputReader> reader_;  // until nobody holds the output any more
  QTimer batch_timer_;
  std::optional<QDeadlineTimer> patience_;  // since end()
  bool is_finished_ = false;
  bool awaits_password_ = false;
};
