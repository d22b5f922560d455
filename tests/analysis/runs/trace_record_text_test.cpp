#include "analysis/runs/trace_record_text.h"

#include "analysis/runs/trace_reports.h"
#include "test_registry.h"

namespace {

constexpr const char* english = R"(Trace record 2 4 8 check load

Lines that ran
/shop/cart.py
    1
/shop/main.py
    1-3, 8, 11-12

Called functions in main.py
check (line 2), called in 11-12
load (line 8)

Call chains
check(12) -> load(8)

Values
x after line 2: 1
x after line 3: 5
n after line 8: 5
Not found: totl

Paths that were left
0: check(2) -> 4 -> load(8)
)";

}  // namespace

class TraceRecordTextTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    records_ = {};
    targets_ = {};
    records_.target_file = "/shop/main.py";
    records_.target_paths = {{{2, {}, {"check"}}, {4, {}, {}}, {8, {}, {"load"}}}};
    records_.related_func_class_dict = {{2, "check"}, {8, "load"}};
    records_.unfit_trace_item_list = {"totl"};
    take({"file 1 /shop/main.py", "file 2 /shop/cart.py", "ran 2 1"});
    for (const int line : {1, 2, 8, 11, 12, 3}) take({"ran 1 " + QString::number(line)});
    take({"settrace_call : 1 7 check 12 2", "settrace_call : 2 7 load -1 8", "start_trace 8",
          "settrace_call : 3 7 check 11 2", "path -2 0 0 2 5 4", "call_chain check(12) -> load(8)",
          "After line local value: lineno 2 x value:1",
          "After line local value: lineno 8 n value:5",
          "After line local value: lineno 3 x value:5"});
  }

  void the_record_is_complete_and_in_order() {
    QCOMPARE(text(), english);
    const QStringList chinese =
        trace_record_text(records_, targets_, {}, Language::Chinese).split('\n');
    QCOMPARE(chinese.first(), "追踪记录");
    QVERIFY(chinese.contains("第3行运行后 x 的值: 5"));
    QVERIFY(chinese.contains("没有找到: totl"));
  }

  void what_was_cleared_is_gone() {
    clear_trace_info(records_, targets_);
    QCOMPARE(collect_trace_value_info(records_, targets_, Language::English), "");
    QVERIFY(targets_.trace_eval_info.all().isEmpty());
    QVERIFY(text().contains("load (line 8)"));

    clear_trace_record(records_, targets_);
    QCOMPARE(text(),
             "Trace record 2 4 8 check load\n\nPaths that were left\n"
             "0: check(2) -> 4 -> load(8)\n");
    QCOMPARE(records_.store_trace_info.size(), 2);  // for the agent

    targets_.func_lineno_var_trace_dict = "x";
    clear_for_trace_new_file_content(records_, targets_);
    QCOMPARE(text(), "No trace record.\n");
    QVERIFY(targets_.func_lineno_var_trace_dict.is_null());
    QVERIFY(!records_.cfg && records_.store_trace_info.isEmpty());

    // A program that still runs goes on telling.
    take({"ran 1 9", "settrace_call : 4 7 load 9 8"});
    QVERIFY(text().contains(
        "/shop/main.py\n    9\n\nCalled functions in main.py\nload (line 8), called in 9\n"));
  }

  void tells_how_many_values_are_missing() {
    const auto take_values = [this](const QString& place, int first, int last) {
      for (int value = first; value <= last; ++value)
        take({QString("After line local value: lineno %1 value:%2").arg(place).arg(value)});
    };
    take_values("5 a [b.py]", 1, 2);
    take_values("6 a [b.py]", 1, 2);
    for (const int count : {3, 40, 500}) {  // told while it runs, the last time at the end
      take({QString("left_out %1 lineno 5 a [b.py]").arg(count - 3)});
      take_values("5 a [b.py]", count, count);
      take({QString("left_out %1 lineno 6 a [b.py]").arg(count - 3)});
      take_values("6 a [b.py]", count, count);
      if (count == 3) QVERIFY(!text().contains("..."));
    }
    take({"left_out 7 lineno 6 of_the_agent"});
    QVERIFY(text().contains(R"(
a [b.py] after line 5: 1
a [b.py] after line 5: 2
a [b.py] after line 6: 1
a [b.py] after line 6: 2
... 497 values left out ...
a [b.py] after line 5: 500
... 497 values left out ...
a [b.py] after line 6: 500
Not found: totl
)"));
  }

  void only_the_longest_parts_are_cut() {
    for (int i = 0; i < 5000; ++i) {
      take({QString("After line local value: lineno 3 i value:%1").arg(i)});
      take({QString("call_chain main(%1) -> load(8)").arg(i)});
    }
    const QString record = text();
    QCOMPARE_LE(record.count('\n'), 2000);
    QCOMPARE_GT(record.count('\n'), 1990);
    QCOMPARE(record.count(" lines left out ..."), 2);
    QVERIFY(record.contains("i after line 3: 900\n"));
    QVERIFY(record.endsWith("load(8)\n"));
  }

 private:
  void take(const QStringList& reports) {
    for (const QString& report : reports) take_trace_report(report, records_, targets_);
  }
  QString text() const {
    return trace_record_text(records_, targets_, "2 4 8 check load", Language::English);
  }

  RunRecords records_;
  TraceTargets targets_;
};

const AddTest<TraceRecordTextTest> add("trace_record_text_test");
#include "trace_record_text_test.moc"
