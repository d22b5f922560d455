#include "app/end_signals.h"

#include <fcntl.h>
#include <unistd.h>

#include <QSocketNotifier>
#include <atomic>
#include <cerrno>
#include <csignal>
#include <ctime>

namespace {

int pipe_ends[2];  // a signal handler may do little more than write
std::atomic<time_t> first_signal = 0;

// Who ends a session or closes a terminal often sends several signals and means one.
constexpr time_t patience = 1;

void on_signal(int signal) {
  const int old_error = errno;
  timespec now{};
  ::clock_gettime(CLOCK_MONOTONIC, &now);
  time_t first = 0;
  if (first_signal.compare_exchange_strong(first, now.tv_sec)) {
    std::ignore = ::write(pipe_ends[1], "", 1);
  } else if (now.tv_sec - first > patience) {
    std::signal(signal, SIG_DFL);
    std::raise(signal);
  }
  errno = old_error;
}

}  // namespace

void follow_end_signals(QObject* owner, const std::function<void()>& end) {
  if (::pipe(pipe_ends) != 0) return;
  for (const int pipe_end : pipe_ends) ::fcntl(pipe_end, F_SETFD, FD_CLOEXEC);
  auto* notifier = new QSocketNotifier(pipe_ends[0], QSocketNotifier::Read, owner);
  QObject::connect(notifier, &QSocketNotifier::activated, owner, [notifier, end] {
    notifier->setEnabled(false);
    end();
  });
  for (const int signal : {SIGTERM, SIGINT, SIGHUP})
    if (std::signal(signal, on_signal) == SIG_IGN) std::signal(signal, SIG_IGN);  // as nohup does
}
