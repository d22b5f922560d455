#pragma once

#include <sys/resource.h>

#include <csignal>

// While it lives, no file can grow beyond so many bytes.
class FullDisk {
 public:
  explicit FullDisk(rlim_t size = 10) {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before_);
    const rlimit full{size, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

 private:
  rlimit before_;
};
