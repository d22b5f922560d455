#pragma once

#include <QByteArray>
#include <QString>
#include <memory>
#include <optional>

#include "base/result.h"

// Reads what another process writes into a named pipe, without ever waiting for it.
class FifoReader {
 public:
  // Makes the pipe, for this user only, unless something stands at the path already.
  static Result<std::unique_ptr<FifoReader>> open(const QString& fifo_path);
  ~FifoReader();
  FifoReader(const FifoReader&) = delete;
  FifoReader& operator=(const FifoReader&) = delete;

  // At most 1024 of the bytes that are waiting, or nothing. Empty bytes: the writer has closed its
  // end and everything has been read.
  std::optional<QByteArray> read_data();
  int descriptor() const { return fd_; }  // to be told when something is waiting
  void cleanup() {}                       // the reader goes on working; its end closes the pipe

 private:
  explicit FifoReader(const QString& fifo_path) : fifo_path_(fifo_path) {}
  bool setup_fifo();
  bool setup_nonblocking();

  QString fifo_path_;
  int fd_ = -1;
};
