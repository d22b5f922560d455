#include <QElapsedTimer>
#include <QProcess>
#include <algorithm>
#include <cstdio>

#include "base/files.h"
#include "bench.h"
#include "run/processes/trace_folder.h"

namespace {

constexpr const char* calls = R"(
def count(n):
    return n if n < 2 else count(n - 1) + count(n - 2)
count(37)
)";

constexpr const char* numbers = R"(
def total():
    total = 0
    for row in range(10_000):
        for column in range(10_000):
            total += row ^ column
    return total
total()
)";

constexpr const char* loop_and_stop = R"(
def total():
    total = 0
    for number in range(5_000_000):
        total += number
    half = total // 2
total()
)";

constexpr const char* strings = R"(
def names(count):
    for number in range(count):
        yield str(number) + " " + chr(97 + number % 26)
def longest(count):
    best = ""
    for name in names(count):
        text = name.replace(" ", "").upper()
        if len(text) > len(best) or text.startswith("99"):
            best = text
    return best
longest(10_000_000)
)";

constexpr const char* threads = R"(
import threading
def count(steps):
    for step in range(steps):
        if step < 0:
            print("never")
threads = [threading.Thread(target=count, args=[6_000_000]) for _ in range(8)]
for thread in threads:
    thread.start()
for thread in threads:
    thread.join()
)";

double milliseconds(const std::function<QStringList()>& prepare) {
  QElapsedTimer timer;
  timer.start();
  if (QProcess::execute("/usr/bin/python3", prepare()) != 0) qFatal("The program failed.");
  return timer.nsecsElapsed() * 1e-6;
}

// How much later a program ends because of the launcher: the median of some runs.
bool costs_at_most(double limit, const char* name, const char* program, int rounds, bool whole,
                   int stop) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("main.py");
  if (!write_file(path, program)) qFatal("The program could not be written.");
  std::vector<double> costs;
  for (int round = 0; round < rounds; ++round) {
    std::shared_ptr<const TraceFolder> trace;
    const double traced = milliseconds([&] {
      JsonObject settings{
          {"run", path}, {"root", folder.path()}, {"target", path}, {"whole", whole}};
      if (stop) settings.set("stops", JsonObject{{path, JsonArray{stop}}});
      trace = *TraceFolder::make(settings);
      return trace->arguments();
    });
    costs.push_back(traced - milliseconds([&] { return QStringList(path); }));
  }
  std::ranges::sort(costs);
  const double cost = costs[rounds / 2];
  std::printf("%-28s %9.3f ms more than untraced (at most %.0f)%s\n", name, cost, limit,
              cost <= limit ? "" : "  TOO SLOW");
  return cost <= limit;
}

struct AddTraceBenchmark {
  AddTraceBenchmark(const char* name, const char* program, double limit, int rounds,
                    bool whole = false, int stop = 0) {
    AddBenchmark(name, [=] { return costs_at_most(limit, name, program, rounds, whole, stop); });
  }
};

const AddTraceBenchmark benchmarks[] = {{"trace/short script", "answer = 42", 100, 21},
                                        {"trace/calls", calls, 4000, 1},
                                        {"trace/numbers", numbers, 4000, 1},
                                        {"trace/strings", strings, 4000, 1},
                                        {"trace/threads", threads, 4000, 1},
                                        {"trace/loop and stop", loop_and_stop, 4000, 1, false, 6},
                                        // Python itself is slower while calls are told to the end.
                                        {"trace/all calls", numbers, 10'000, 1, true}};

}  // namespace
