#include "shell/shutdown.h"

#include "base/error_log.h"

void Shutdown::close_self() {
  for (const auto& [limit, step] : std::exchange(steps_, {})) {
    try {
      step(QDeadlineTimer(limit));
    } catch (...) {
      log_unhandled_exception(std::current_exception(), "while the program ends");
    }
  }
}
