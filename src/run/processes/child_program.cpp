#include "run/processes/child_program.h"

#include <fcntl.h>
#include <unistd.h>

#include <QThread>
#include <cerrno>
#include <csignal>

namespace {

using std::chrono_literals::operator""ms;

constexpr auto patience = 3000ms;
constexpr auto batch_pause = 33ms;
constexpr auto background_pause = 1000ms;

}  // namespace

ChildProgram::ChildProgram(QObject* parent) : QObject(parent) {
  batch_timer_.setSingleShot(true);
  batch_timer_.setInterval(batch_pause);
  connect(&batch_timer_, &QTimer::timeout, this, &ChildProgram::take_output);
  connect(&process_, &QProcess::started, this, &ChildProgram::started);
  connect(&process_, &QProcess::finished, this, [this] { reader_->program_has_ended(); });
  const auto take_error = [this](QProcess::ProcessError error) {
    if (error != QProcess::FailedToStart) return;
    emit failed(process_.errorString());
    deleteLater();
  };
  // Newer versions of Qt tell some errors before start() returns.
  connect(&process_, &QProcess::errorOccurred, this, take_error, Qt::QueuedConnection);
}

ChildProgram::~ChildProgram() {
  process_.disconnect(this);
  if (!anybody_lives()) return;
  end();
  process_.waitForFinished(int(patience_->remainingTime()));
  while (anybody_lives() && !patience_->hasExpired()) QThread::msleep(10);
  signal_all(SIGKILL);
  process_.waitForFinished();
}

void ChildProgram::start(const Command& command) {
  int ends[2];
  if (::pipe2(ends, O_CLOEXEC) != 0) {
    emit failed(qt_error_string());
    return deleteLater();
  }
  process_.setProcessEnvironment(command.environment);
  process_.setWorkingDirectory(command.folder);
  if (!command.takes_input) process_.setStandardInputFile(QProcess::nullDevice());
  // QProcess would read only when the window has time.
  process_.setProcessChannelMode(QProcess::ForwardedChannels);
  sigset_t end_signal;
  ::sigemptyset(&end_signal);
  ::sigaddset(&end_signal, SIGTERM);
  process_.setChildProcessModifier([output = ends[1], end_signal] {
    ::setsid();  // with a terminal, a question for a password would stop the program for good
    ::dup2(output, STDOUT_FILENO);
    ::dup2(output, STDERR_FILENO);
    std::signal(SIGTERM, SIG_DFL);
    ::pthread_sigmask(SIG_UNBLOCK, &end_signal, nullptr);
  });
  const auto tell = [this] {
    QMetaObject::invokeMethod(this, &ChildProgram::take_output, Qt::QueuedConnection);
  };
  reader_ = std::make_unique<ProgramOutputReader>(ends[0], command.report_file,
                                                  command.asks_questions, tell);
  // Who ends the program now must not reach our own handler, which the new process has at first.
  ::pthread_sigmask(SIG_BLOCK, &end_signal, nullptr);
  process_.start(command.program, command.arguments);
  ::pthread_sigmask(SIG_UNBLOCK, &end_signal, nullptr);
  group_ = pid_t(process_.processId());
  ::close(ends[1]);
}

void ChildProgram::take_output() {
  if (batch_timer_.isActive() || !reader_) return;
  const std::optional<ProgramOutputReader::Batch> batch = reader_->take();
  if (!batch) return;
  batch_timer_.start();
  if (batch->is_last) reader_.reset();
  awaits_password_ |= batch->asks_for_password;
  emit printed(*batch);
  if (!batch->program_has_ended) return;
  is_finished_ = true;
  const bool was_killed = process_.exitStatus() == QProcess::CrashExit;
  emit finished(was_killed ? 0 : process_.exitCode(), was_killed ? process_.exitCode() : 0);
  delete_when_over();
}

bool ChildProgram::write(const QByteArray& input) {
  awaits_password_ = false;
  return process_.write(input) == input.size();
}

// Nobody tells when the last one in the background ends.
void ChildProgram::delete_when_over() {
  if (!reader_ && !anybody_lives()) return deleteLater();
  QTimer::singleShot(background_pause, this, &ChildProgram::delete_when_over);
}

UiText ChildProgram::end_line(int exit_code, int signal) const {
  if (was_stopped()) return ui_text("[Stopped]", "[已停止]");
  if (signal > 0)
    return ui_text("[Killed by signal %1]", "[被信号 %1 终止]").arg(QString::number(signal));
  return ui_text("[Finished, exit code %1]", "[已结束，退出码 %1]").arg(QString::number(exit_code));
}

void ChildProgram::end() {
  if (patience_) return;  // a second request could disturb who is putting things away
  patience_ = QDeadlineTimer(patience);
  if (group_lives()) {
    ::kill(-group_, SIGSTOP);  // or somebody starts another one meanwhile
    detached_.find(group_);    // later nobody knows who has started them
  }
  signal_all(SIGTERM);
  signal_all(SIGCONT);
  QTimer::singleShot(patience, this, [this] { signal_all(SIGKILL); });
}

bool ChildProgram::is_ending() {
  return patience_ && (!is_finished_ || (!patience_->hasExpired() && anybody_lives()));
}

// The group's number can go to others when its last process has ended. One of them then has it as a
// number of his own, which nobody in this group has without the program itself.
bool ChildProgram::group_lives() {
  if (group_ == 0 || is_running()) return group_ != 0;
  const auto is_taken = [](pid_t number) { return ::kill(number, 0) == 0 || errno == EPERM; };
  if (::kill(-group_, 0) != 0 || is_taken(group_)) group_ = 0;
  return group_ != 0;
}

void ChildProgram::signal_all(int signal) {
  detached_.signal_all(signal);
  if (!group_lives()) return;
  // A program that has just been started has no group yet.
  if (::kill(-group_, signal) != 0 && is_running()) ::kill(group_, signal);
}
