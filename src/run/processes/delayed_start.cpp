#include "run/processes/delayed_start.h"

#include <algorithm>
#include <utility>

#include "run/processes/child_program.h"

using std::chrono_literals::operator""ms;

DelayedStart::DelayedStart(CanvasHost& host, const QObject& owner) : host_(host), owner_(owner) {
  timer_.setInterval(10ms);
  timer_.callOnTimeout([this] { go_on(); });
}

void DelayedStart::begin(const std::function<void()>& start) {
  writing_.emplace(host_);
  start_ = start;
  timer_.start();
  go_on();
}

// An earlier program, or what it has started, may hold what the next one needs.
void DelayedStart::go_on() {
  if (!writing_->is_over() ||
      std::ranges::any_of(owner_.findChildren<ChildProgram*>(), &ChildProgram::is_ending))
    return;
  timer_.stop();
  std::exchange(start_, nullptr)();
}
