#pragma once

#include <sys/types.h>

#include <vector>

// Processes that a program has started in groups or sessions of their own. They are held by more
// than their numbers, which others can get when they have ended.
class DetachedProcesses {
 public:
  DetachedProcesses() = default;
  ~DetachedProcesses();
  DetachedProcesses(const DetachedProcesses&) = delete;
  DetachedProcesses& operator=(const DetachedProcesses&) = delete;

  // Those whose parents lead to the session that `program` has begun, as long as these live.
  void find(pid_t program);
  void signal_all(int signal) const;
  bool live() const;

 private:
  std::vector<int> processes_;  // a file descriptor for each
};
