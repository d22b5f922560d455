#pragma once

#include <unistd.h>

#include <QTemporaryFile>
#include <cstdio>
#include <functional>

// What `work` writes to one of the standard streams.
inline QString printed(FILE* stream, const std::function<void()>& work) {
  QTemporaryFile file;
  if (!file.open()) return "no temporary file";
  std::fflush(stream);
  const int descriptor = fileno(stream);
  const int before = dup(descriptor);
  dup2(file.handle(), descriptor);
  work();
  std::fflush(stream);
  dup2(before, descriptor);
  close(before);
  file.seek(0);
  return QString::fromUtf8(file.readAll());
}

inline QString printed(const std::function<void()>& work) { return printed(stdout, work); }
