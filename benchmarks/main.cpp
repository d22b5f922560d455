#include <QApplication>
#include <QElapsedTimer>
#include <algorithm>
#include <cstdio>
#include <vector>

#include "bench.h"

namespace {

std::vector<Benchmark>& benchmarks() {
  static std::vector<Benchmark> all;
  return all;
}

double seconds(const std::function<void()>& work) {
  QElapsedTimer timer;
  timer.start();
  work();
  return timer.nsecsElapsed() * 1e-9;
}

double median(std::vector<double> values) {
  const auto middle = values.begin() + values.size() / 2;
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

// Tells a figure that has a limit, and whether it keeps to it.
bool keeps(double figure, double at_most) {
  if (at_most == 0) return true;
  std::printf(" (at most %.2f)%s", at_most, figure <= at_most ? "" : "  TOO SLOW");
  return figure <= at_most;
}

bool run(const Benchmark& benchmark) {
  benchmark.work();
  if (benchmark.reference) benchmark.reference();
  std::vector<double> times;
  std::vector<double> ratios;
  for (int round = 0; round < 21; ++round) {  // in turn, so that both meet the same machine
    const double time = seconds(benchmark.work);
    times.push_back(time);
    if (benchmark.reference) ratios.push_back(time / seconds(benchmark.reference));
  }
  const double time = median(times) * 1e3;
  std::printf("%-28s %9.3f ms", benchmark.name, time);
  bool good = keeps(time, benchmark.at_most_ms);
  if (benchmark.reference) {
    const double ratio = median(ratios);
    std::printf(" %8.2f x %s", ratio, benchmark.reference_name);
    good = keeps(ratio, benchmark.at_most) && good;
  }
  std::puts("");
  return good;
}

}  // namespace

AddBenchmark::AddBenchmark(Benchmark benchmark) { benchmarks().push_back(std::move(benchmark)); }

// Runs the benchmarks whose names hold the first argument, or all of them.
int main(int argc, char** argv) {
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  const QString filter = application.arguments().value(1);
  int measured = 0;
  bool good = true;
  for (const Benchmark& benchmark : benchmarks()) {
    if (!QString(benchmark.name).contains(filter)) continue;
    good &= run(benchmark);
    ++measured;
  }
  if (measured == 0) std::printf("There is no benchmark %s.\n", qPrintable(filter));
  return good && measured > 0 ? 0 : 1;
}
