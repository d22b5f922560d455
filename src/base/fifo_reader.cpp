#include "base/fifo_reader.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <cerrno>

namespace {

// A signal can interrupt a system call before it has done anything.
template <typename Call>
auto repeat_interrupted(const Call& call) {
  auto result = call();
  while (result == -1 && errno == EINTR) result = call();
  return result;
}

}  // namespace

Result<std::unique_ptr<FifoReader>> FifoReader::open(const QString& fifo_path) {
  std::unique_ptr<FifoReader> reader(new FifoReader(fifo_path));
  if (reader->setup_fifo() && reader->setup_nonblocking()) return reader;
  return Error{ui_text("Could not open the pipe %1: %2", "无法打开管道 %1：%2")
                   .arg(fifo_path, qt_error_string())};
}

FifoReader::~FifoReader() {
  if (fd_ != -1) ::close(fd_);
}

bool FifoReader::setup_fifo() {
  return ::mkfifo(QFile::encodeName(fifo_path_).constData(), 0600) == 0 || errno == EEXIST;
}

bool FifoReader::setup_nonblocking() {
  const QByteArray path = QFile::encodeName(fifo_path_);
  fd_ = repeat_interrupted(
      [&path] { return ::open(path.constData(), O_RDONLY | O_NONBLOCK | O_CLOEXEC); });
  // A folder can be opened too, but every read from it fails.
  char none;
  return fd_ != -1 && repeat_interrupted([&] { return ::read(fd_, &none, 0); }) == 0;
}

std::optional<QByteArray> FifoReader::read_data() {
  pollfd events{fd_, POLLIN, 0};
  if (repeat_interrupted([&events] { return ::poll(&events, 1, 0); }) <= 0) return std::nullopt;
  QByteArray data(1024, Qt::Uninitialized);
  const ssize_t size =
      repeat_interrupted([&] { return ::read(fd_, data.data(), size_t(data.size())); });
  if (size < 0) return std::nullopt;  // taken by another reader in the meantime, or unreadable
  data.truncate(size);
  return data;
}
