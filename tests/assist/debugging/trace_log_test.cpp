#include "assist/debugging/trace_log.h"

#include "analysis/runs/trace_reports.h"
#include "test_registry.h"

namespace {

constexpr const char* beginning = R"(# --- 日志说明 (Log Explanation) ---
# 此日志是在程序运行过程中获取到的表达式的值，按时间顺序。
# 在下方的简化日志中，使用的符号分别代表以下表达式：
# 日志格式为 '@符号: 值'。
)";

// "10 i" becomes the line that explains it.
QString simplified(const QStringList& places, const QStringList& values) {
  QString text = beginning;
  for (int i = 0; i < places.size(); ++i)
    text +=
        QString("# @%1: 指代在第 %2 行运行完之后，计算表达式/参数 '%3' 的值 \n")
            .arg(QString::number(i + 1), places[i].section(' ', 0, 0), places[i].section(' ', 1));
  return text + "\n# --- 简化日志 (Simplified Log) ---\n" + values.join('\n');
}

}  // namespace

class TraceLogTest : public QObject {
  Q_OBJECT
 private slots:
  void values_are_told_by_symbols_data() {
    QTest::addColumn<QString>("log");
    QTest::addColumn<QString>("text");
    const auto add = [](const char* name, const QString& log, const QString& text) {
      QTest::newRow(name) << log << text;
    };
    const QString none = "日志内容为空或格式不正确。";
    add("empty", "", none);
    add("blank", " \n\n", none);
    add("no value at all",
        "hello\nx eval expresstion: lineno 5 i value:3\nEval expresstion: lineno 5 i value:3\n"
        "eval expresstion: lineno 5 value:3\neval expresstion: lineno x i value:3",
        none);
    add("repeated values",
        "eval expresstion: lineno 10 i value:0\n"
        "eval expresstion: lineno 10 i value:1\n"
        "eval expresstion: lineno 10 i value:1\n"
        "After line local value: lineno 12 total value: 5\n",
        simplified({"10 i", "12 total"}, {"@1: 0", "@1: 1  (x2 times)", "@2: 5"}));
    add("a value that comes back",
        "eval expresstion: lineno 10 i value:1\neval expresstion: lineno 10 i value:1\n"
        "eval expresstion: lineno 10 i value:2\neval expresstion: lineno 10 i value:1",
        simplified({"10 i"}, {"@1: 1  (x2 times)", "@1: 2", "@1: 1"}));
    add("the same expression in both forms and on another line",
        "eval expresstion: lineno 007 i value:1\nAfter line local value: lineno 7 i value:2\n"
        "printed in between\neval expresstion: lineno 8 i value:2",
        simplified({"7 i", "8 i"}, {"@1: 1", "@1: 2", "@2: 2"}));
    add("texts that look like a part of the form",
        "eval expresstion: lineno 5 a value: b value:c\neval expresstion: lineno 5  value:3\n"
        "eval expresstion: lineno 5 '%1 %2' value:%3\neval expresstion: lineno 5 a value:",
        simplified({"5 a", "5 ", "5 '%1 %2'"}, {"@1: b value:c", "@2: 3", "@3: %3", "@1: "}));
    add("values that the run has left out",
        "After line local value: lineno 5 i value:1\nleft_out 0 lineno 6 n\n"
        "left_out 497 lineno 5 i\nAfter line local value: lineno 5 i value:1\n",
        simplified({"5 i"}, {"@1: 1", "@1: ... 497 values left out ...", "@1: 1"}));
  }
  void values_are_told_by_symbols() {
    QFETCH(QString, log);
    QFETCH(QString, text);
    RunRecords records;
    TraceTargets targets;
    for (const QString& report : log.split('\n')) take_trace_report(report, records, targets);
    QCOMPARE(simplify_trace_log(targets.trace_eval_info), text);
  }
};

const AddTest<TraceLogTest> add("trace_log_test");
#include "trace_log_test.moc"
