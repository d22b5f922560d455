#pragma once

#include <QDeadlineTimer>
#include <chrono>
#include <functional>
#include <vector>

// Everything that has to end before the program does. Whoever starts a process, a thread or a
// window of its own adds the step that ends it.
class Shutdown {
 public:
  // Has to be over when its time is.
  using Step = std::function<void(QDeadlineTimer)>;
  void add(std::chrono::milliseconds limit, Step step) {
    steps_.push_back({limit, std::move(step)});
  }

  // Runs all steps once, in the order in which they were added. What one of them throws goes to the
  // error log, and the next one runs.
  void close_self();

 private:
  std::vector<std::pair<std::chrono::milliseconds, Step>> steps_;
};
