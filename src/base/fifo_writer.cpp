/*
 * Opens a named pipe for writing and sends text through it as UTF-8. The descriptor from the open
 * call doesn't block, so the writing loop waits with poll() whenever the pipe is full.
 */
#include "base/fifo_writer.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <QFile>
#include <QThread>
#include <cerrno>
#include <csignal>

Result<int> open_fifo_nonblocking(const QString& fifo_path) {
  const QByteArray path = QFile::encodeName(fifo_path);
  while (true) {
    const int fd = ::open(path.constData(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
    if (fd != -1) return fd;
    // ENXIO means that the pipe has no reader; together with an interruption it is the only error
    // worth another try.
    if (errno != ENXIO && errno != EINTR)
      return Error{ui_text("Could not open the pipe %1: %2", "无法打开管道 %1：%2")
                       .arg(fifo_path, qt_error_string())};
    if (errno == ENXIO) QThread::sleep(1);  // nobody reads yet
  }
}

Result<> write_fifo_text(int fd, const QString& text) {
  std::signal(SIGPIPE, SIG_IGN);  // a reader that has gone is an error, not the end
  const QByteArray bytes = text.toUtf8();
  for (qsizetype start = 0; start < bytes.size();) {
    const ssize_t written = ::write(fd, bytes.constData() + start, size_t(bytes.size() - start));
    // One call may take only a part, and the next goes on behind it.
    if (written > 0) start += written;
    if (written >= 0 || errno == EINTR) continue;
    if (errno != EAGAIN)
      return Error{
          ui_text("Could not write to the pipe: %1", "无法写入管道：%1").arg(qt_error_string())};
    pollfd room{fd, POLLOUT, 0};
    ::poll(&room, 1, -1);
  }
  return {};
}
