#pragma once

#include <functional>

// Something whose time is told as a ratio to that of a reference in the same run, because seconds
// differ from machine to machine. `at_most` is the ratio that we want to keep; 0 sets none.
struct Benchmark {
  const char* name;
  std::function<void()> work;
  const char* reference_name;
  std::function<void()> reference;
  double at_most = 0;
};

struct AddBenchmark {
  explicit AddBenchmark(Benchmark benchmark);
};

// Keeps the compiler from leaving out work whose result nobody uses.
template <typename Value>
void use(const Value& value) {
  asm volatile("" : : "r"(&value) : "memory");
}
