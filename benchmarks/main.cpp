#include <malloc.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <algorithm>
#include <cstdio>
#include <vector>

#include "base/app_state.h"
#include "bench.h"

namespace {

struct NamedRun {
  QString name;
  std::function<bool()> run;  // false when a limit is not kept
};

std::vector<NamedRun>& benchmarks() {
  static std::vector<NamedRun> all;
  return all;
}

double seconds(const std::function<void()>& prepare, const std::function<void()>& work) {
  if (prepare) prepare();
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

bool run(const Benchmark& benchmark) {
  const auto work = [&] { return seconds(benchmark.prepare, benchmark.work); };
  const auto reference = [&] { return seconds(benchmark.prepare_reference, benchmark.reference); };
  work();
  if (benchmark.reference) reference();
  std::vector<double> times;
  std::vector<double> ratios;
  for (int round = 0; round < 21; ++round) {  // in turn, so that both meet the same machine
    const double time = work();
    times.push_back(time);
    if (benchmark.reference) ratios.push_back(time / reference());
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

double megabytes(const std::function<std::shared_ptr<void>()>& make) {
  const auto used = [] {
    const struct mallinfo2 memory = mallinfo2();
    return double(memory.uordblks + memory.hblkhd);
  };
  make();  // what the first one makes for all
  const double before = used();
  const std::shared_ptr<void> made = make();
  return (used() - before) / 1e6;
}

bool run(const MemoryBenchmark& benchmark) {
  const double size = megabytes(benchmark.make);
  const double ratio = size / megabytes(benchmark.make_reference);
  std::printf("%-28s %9.3f MB %8.2f x %s", benchmark.name, size, ratio, benchmark.reference_name);
  const bool good = keeps(ratio, benchmark.at_most);
  std::puts("");
  return good;
}

// The toolkit's platform without a screen complains about every window.
void drop_complaints(QtMsgType, const QMessageLogContext&, const QString& message) {
  if (!message.contains("This plugin does not support"))
    std::fprintf(stderr, "%s\n", qPrintable(message));
}

// Each group in a process of its own, for what one leaves behind would slow down the next.
bool run_all() {
  QStringList groups;
  for (const NamedRun& benchmark : benchmarks()) groups += benchmark.name.section('/', 0, 0) + '/';
  groups.removeDuplicates();
  return std::ranges::count_if(groups, [](const QString& group) {
           return QProcess::execute(QCoreApplication::applicationFilePath(), {group}) != 0;
         }) == 0;
}

}  // namespace

double resident_megabytes() {
  malloc_trim(0);  // what is free does not count
  QFile file("/proc/self/statm");
  if (!file.open(QIODevice::ReadOnly)) return 0;
  return double(file.readAll().split(' ')[1].toLongLong()) * 4096 / 1e6;
}

bool keeps(double figure, double at_most) {
  if (at_most == 0) return true;
  std::printf(" (at most %.2f)%s", at_most, figure <= at_most ? "" : "  TOO SLOW");
  return figure <= at_most;
}

bool reaches(double figure, double at_least) {
  std::printf(" (at least %.2f)%s", at_least, figure >= at_least ? "" : "  TOO LITTLE");
  return figure >= at_least;
}

AddBenchmark::AddBenchmark(const Benchmark& benchmark) {
  benchmarks().push_back({benchmark.name, [benchmark] { return run(benchmark); }});
}

AddBenchmark::AddBenchmark(const MemoryBenchmark& benchmark) {
  benchmarks().push_back({benchmark.name, [benchmark] { return run(benchmark); }});
}

AddBenchmark::AddBenchmark(const char* name, const std::function<bool()>& run) {
  benchmarks().push_back({name, run});
}

// Runs the benchmarks whose names hold the first argument, or all of them.
int main(int argc, char** argv) {
  mallopt(M_ARENA_MAX, 1);  // as in the program, for the figures of memory
  if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
  if (qEnvironmentVariableIsSet(awaited_widget)) return run_until_painted(argc, argv);
  qInstallMessageHandler(drop_complaints);
  const QApplication application(argc, argv);
  app_state().quiet_mode = true;
  const QString filter = application.arguments().value(1);
  if (filter.isEmpty()) return run_all() ? 0 : 1;
  int measured = 0;
  bool good = true;
  for (const NamedRun& benchmark : benchmarks()) {
    if (!benchmark.name.contains(filter)) continue;
    good &= benchmark.run();
    ++measured;
  }
  if (measured == 0) std::printf("There is no benchmark %s.\n", qPrintable(filter));
  return good && measured > 0 ? 0 : 1;
}
