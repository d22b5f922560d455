#include "assist/debugging/run_narration.h"

#include "base/python_value.h"

namespace {

// A record with fewer numbers tells nothing.
qsizetype needed_numbers(PathRecord::Kind kind) {
  switch (kind) {
    case PathRecord::TurnedAway:
      return 6;
    case PathRecord::Left:
      return 5;
    case PathRecord::Finished:
      return 2;
    case PathRecord::WentTo:
    case PathRecord::WentToLater:
      return 1;
    default:
      return 0;
  }
}

QString start_text(const QList<int>& call_path) {
  const QList<PythonValue> lines(call_path.begin(), call_path.end());
  const PythonValue event = PythonValue::dictionary({{"event", "debug_start"},
                                                     {"call_path", PythonValue::list(lines)},
                                                     {"order", "1 (reverse chronological)"}});
  return "\n观察到调试起点被触发:\n" + event.repr();
}

class PathNarration {
 public:
  explicit PathNarration(const QList<QList<PathStep>>& target_paths)
      : target_paths_(target_paths) {}

  void tell(const PathRecord& record);
  void tell_consequence();
  const QString& text() const { return text_; }

 private:
  void add(const QString& sentence) { text_ += sentence + '\n'; }
  void tell_turn(const QList<int>& numbers, const QString& event, const QString& consequence);
  void tell_finished(int line, int path_number);

  const QList<QList<PathStep>>& target_paths_;
  QString text_;
  QString consequence_;  // of the last turn; the next records tell its reasons first
};

void PathNarration::tell(const PathRecord& record) {
  const QList<int>& numbers = record.numbers;
  if (numbers.size() < needed_numbers(record.kind)) return;
  switch (record.kind) {
    case PathRecord::TurnedAway:
      return tell_turn(numbers, "遇到了一个分支点,由于：",
                       QString("程序的控制流转移到了第%1行代码").arg(numbers[5]));
    case PathRecord::Left:
      return tell_turn(numbers, "发生中断，由于一些原因，", "而是跳出了函数");
    case PathRecord::WentTo:
      return add(std::exchange(consequence_, {}) + QString(",跳转到了第%1行").arg(numbers[0]));
    case PathRecord::WentToLater:
      consequence_.clear();
      return add(QString("纠正一下，没有跳出函数,跳转到了第:%1行").arg(numbers[0]));
    case PathRecord::Condition:
      return add("condition " + record.text);
    case PathRecord::Parameter:
      return add(record.text);
    case PathRecord::Started:
      return add(start_text(numbers));
    case PathRecord::Finished:
      return tell_finished(numbers[0], numbers[1]);
    case PathRecord::NoInfo:
      return;
  }
}

void PathNarration::tell_consequence() {
  if (!consequence_.isEmpty()) add(std::exchange(consequence_, {}));
}

void PathNarration::tell_turn(const QList<int>& numbers, const QString& event,
                              const QString& consequence) {
  const QList<PathStep> path = target_paths_.value(numbers[0]);
  if (path.isEmpty() || path.last().names.isEmpty()) return;
  tell_consequence();
  add(QString("在进行一次复杂的执行追踪（类似PDB，路径涉及“代码行->函数”的交替跳转）时，"
              "目标函数%1，执行在第%2行%3")
          .arg(path.last().names.last(), QString::number(numbers[3]), event));
  consequence_ =
      QString("没有执行通往第%1行的路径，%2").arg(QString::number(numbers[4]), consequence);
}

void PathNarration::tell_finished(int line, int path_number) {
  const QList<PathStep> path = target_paths_.value(path_number);
  if (path.isEmpty()) return;
  add(QString("运行到第%1行,第%2路径被完整执行了:%3")
          .arg(QString::number(line), QString::number(path_number), path_text(path)));
}

}  // namespace

QString print_trace_info_of_paths_text(const TraceTargets& targets, RunRecords& records) {
  if (!records.wait_for_trace_other_start_linenos.contains(targets.trace_start_lineno))
    return QString("Line %1 was not executed.").arg(targets.trace_start_lineno);
  PathNarration narration(records.target_paths);
  for (const PathRecord& record : records.store_trace_info) narration.tell(record);
  narration.tell_consequence();
  for (const PathRecord& record : records.store_trace_info_finished) narration.tell(record);
  records.target_paths.clear();
  return narration.text();
}
