#pragma once

#include <fcntl.h>
#include <unistd.h>

#include <QFile>
#include <csignal>

// While it lives, whoever opens the file waits, as on a disk that does not answer.
class HangingFile {
 public:
  explicit HangingFile(const QString& path)
      : file_(::open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC)) {
    std::signal(SIGIO, SIG_IGN);
    hangs_ = ::fcntl(file_, F_SETLEASE, F_WRLCK) == 0;
  }
  ~HangingFile() { ::close(file_); }

  // False where the file system knows no leases.
  explicit operator bool() const { return hangs_; }

 private:
  const int file_;
  bool hangs_ = false;
};
