#include "run/shell_command.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <QTimer>
#include <csignal>

namespace {

using std::chrono_literals::operator""ms;

constexpr auto patience = 3000ms;
constexpr auto read_pause = 20ms;  // between two reads, or the window would do nothing else
constexpr int output_size = 1024 * 1024;

QProcessEnvironment environment_of_commands() {
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("TERM", "dumb");  // the console knows few of a terminal's commands
  const QString home = environment.value("HOME");
  if (!home.isEmpty())  // before the others, so that the user's own choice of a Python holds
    environment.insert("PATH", home + "/.pyenv/shims:" + environment.value("PATH"));
  return environment;
}

}  // namespace

ShellCommand::ShellCommand(QObject* parent) : QObject(parent) {
  process_.setProcessEnvironment(environment_of_commands());
  process_.setStandardInputFile(QProcess::nullDevice());
  process_.setProcessChannelMode(QProcess::ForwardedChannels);
  connect(&process_, &QProcess::errorOccurred, this, [this](QProcess::ProcessError error) {
    if (error == QProcess::FailedToStart) emit failed(process_.errorString());
  });
  connect(&process_, &QProcess::stateChanged, this, [this](QProcess::ProcessState state) {
    if (state != QProcess::NotRunning) return;
    emit finished();
    if (output_ == -1) deleteLater();
  });
}

ShellCommand::~ShellCommand() {
  process_.disconnect(this);
  signal_all(SIGTERM);
  const QDeadlineTimer deadline(patience);
  process_.waitForFinished(patience.count());
  if (output_ != -1) wait_for_background(deadline);
  signal_all(SIGKILL);
  process_.waitForFinished();
  if (output_ != -1) ::close(output_);
}

// The output ends when nobody holds it any more.
void ShellCommand::wait_for_background(QDeadlineTimer deadline) const {
  QByteArray ignored(output_size, Qt::Uninitialized);
  pollfd output{output_, POLLIN, 0};
  while (!deadline.hasExpired() && ::poll(&output, 1, int(deadline.remainingTime())) > 0)
    if (::read(output_, ignored.data(), size_t(ignored.size())) == 0) return;
}

// QProcess would read as fast as the command prints, and keep it all.
void ShellCommand::start(const QString& command, const QString& folder) {
  int ends[2];
  if (::pipe2(ends, O_CLOEXEC) != 0) {
    emit failed(qt_error_string());
    return deleteLater();
  }
  output_ = ends[0];
  ::fcntl(output_, F_SETFL, O_NONBLOCK);
  ::fcntl(output_, F_SETPIPE_SZ, output_size);
  output_notifier_ = std::make_unique<QSocketNotifier>(output_, QSocketNotifier::Read);
  connect(output_notifier_.get(), &QSocketNotifier::activated, this, &ShellCommand::read_output);

  process_.setChildProcessModifier([output = ends[1]] {
    ::setsid();  // with a terminal, a question for a password would stop the command for good
    ::dup2(output, STDOUT_FILENO);
    ::dup2(output, STDERR_FILENO);
    ::fcntl(output, F_SETFD, 0);  // stays open in those, too, that print into a file
  });
  process_.setWorkingDirectory(folder);
  process_.start("zsh", {"-c", command});
  group_ = process_.processId();
  ::close(ends[1]);
}

void ShellCommand::read_output() {
  QByteArray data(output_size, Qt::Uninitialized);
  const ssize_t size = ::read(output_, data.data(), size_t(data.size()));
  if (size == 0) return close_output();
  if (size < 0) return;
  output_notifier_->setEnabled(false);
  QTimer::singleShot(read_pause, this, [this] { output_notifier_->setEnabled(true); });
  emit printed(decoder_(QByteArrayView(data).first(size)));
}

void ShellCommand::close_output() {
  output_notifier_->setEnabled(false);
  ::close(std::exchange(output_, -1));
  if (!is_running()) deleteLater();
}

void ShellCommand::end() {
  signal_all(SIGTERM);
  QTimer::singleShot(patience, this, [this] { signal_all(SIGKILL); });
}

// Only while somebody holds the output: afterwards the number may be that of others.
void ShellCommand::signal_all(int signal) const {
  if (group_ > 0 && (is_running() || output_ != -1)) ::kill(-pid_t(group_), signal);
}
