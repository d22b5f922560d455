#pragma once

#include <functional>
#include <memory>

// Something whose time is told as a ratio to that of a reference in the same run, because seconds
// differ from machine to machine. Only what a key press waits for has a limit in milliseconds.
// Limits of 0 are none.
struct Benchmark {
  const char* name;
  std::function<void()> prepare = nullptr;  // each time, not measured
  std::function<void()> work;
  const char* reference_name = nullptr;
  std::function<void()> prepare_reference = nullptr;
  std::function<void()> reference = nullptr;
  double at_most = 0;  // times the reference
  double at_most_ms = 0;
};

// The same for the memory that a thing takes as long as it lives.
struct MemoryBenchmark {
  const char* name;
  std::function<std::shared_ptr<void>()> make;
  const char* reference_name;
  std::function<std::shared_ptr<void>()> make_reference;
  double at_most;
};

// Of this process, with what it has freed and still keeps.
double resident_megabytes();

// Tells a figure that has a limit, and whether it keeps to it.
bool keeps(double figure, double at_most);
bool reaches(double figure, double at_least);

struct AddBenchmark {
  explicit AddBenchmark(const Benchmark& benchmark);
  explicit AddBenchmark(const MemoryBenchmark& benchmark);
  // Measures and tells by itself; false when a limit is not kept.
  AddBenchmark(const char* name, const std::function<bool()>& run);
};

// The environment variable that makes this program a start to be measured from outside: it shows
// the program's window, or an empty one for QMainWindow, and ends when a widget of the class that
// the variable names is painted.
constexpr char awaited_widget[] = "AWAITED_WIDGET";
int run_until_painted(int argc, char** argv);

// Keeps the compiler from leaving out work whose result nobody uses.
template <typename Value>
void use(const Value& value) {
  asm volatile("" : : "r"(&value) : "memory");
}
