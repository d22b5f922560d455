#pragma once

#include <functional>

// Something whose time is told as a ratio to that of a reference in the same run, because seconds
// differ from machine to machine. Only what a key press waits for has a limit in milliseconds.
// Limits of 0 are none.
struct Benchmark {
  const char* name;
  std::function<void()> work;
  const char* reference_name = nullptr;
  std::function<void()> reference = nullptr;
  double at_most = 0;  // times the reference
  double at_most_ms = 0;
};

struct AddBenchmark {
  explicit AddBenchmark(Benchmark benchmark);
};

// Keeps the compiler from leaving out work whose result nobody uses.
template <typename Value>
void use(const Value& value) {
  asm volatile("" : : "r"(&value) : "memory");
}
