#include "assist/debugging/run_narration.h"

#include "analysis/runs/path_story.h"
#include "test_registry.h"

class RunNarrationTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { targets_.trace_start_lineno = 2; }

  void tells_a_path_from_its_start_to_its_end() {
    RunRecords records = records_of(path_story());
    records.store_trace_info_finished = {{PathRecord::Finished, {8, 0}, {}}};
    QCOMPARE(print_trace_info_of_paths_text(targets_, records), R"(
观察到调试起点被触发:
{'event': 'debug_start', 'call_path': [2, 11], 'order': '1 (reverse chronological)'}
parameter = check(x=1)
在进行一次复杂的执行追踪（类似PDB，路径涉及“代码行->函数”的交替跳转）时，目标函数load，执行在第3行遇到了一个分支点,由于：
condition x > 3 is false (x=1)
没有执行通往第4行的路径，程序的控制流转移到了第5行代码
在进行一次复杂的执行追踪（类似PDB，路径涉及“代码行->函数”的交替跳转）时，目标函数load，执行在第5行发生中断，由于一些原因，
没有执行通往第4行的路径，而是跳出了函数,跳转到了第11行
parameter = check(x=5)
parameter = load(n=5)
运行到第8行,第0路径被完整执行了:[[2, 'check'], [4], [8, 'load']]
)");
    QVERIFY(records.target_paths.isEmpty());
    QVERIFY(records.store_trace_info == path_story());
  }

  void a_turn_ends_with_where_it_led_data() {
    using enum PathRecord::Kind;
    QTest::addColumn<QList<PathRecord>>("story");
    QTest::addColumn<QString>("text");
    const auto add = [](const char* name, const QList<PathRecord>& story, const QString& text) {
      QTest::newRow(name) << story << text;
    };
    const PathRecord turn{TurnedAway, {0, 0, 2, 3, 4, 5}, {}};
    const PathRecord left{Left, {0, 0, 2, 5, 4}, {}};
    const QString turned = "TURN load 3 遇到了一个分支点,由于：\n";
    const QString went_on = "没有执行通往第4行的路径，程序的控制流转移到了第5行代码";
    const QString interrupted = "TURN load 5 发生中断，由于一些原因，\n";
    add("nothing has happened", {}, "");
    add("at the end", {turn}, turned + went_on + '\n');
    add("at the next turn", {turn, left, {WentTo, {11}, {}}},
        turned + went_on + '\n' + interrupted +
            "没有执行通往第4行的路径，而是跳出了函数,跳转到了第11行\n");
    add("below its reasons", {turn, {Condition, {}, "x is false"}, {WentTo, {9}, {}}},
        turned + "condition x is false\n" + went_on + ",跳转到了第9行\n");
    add("corrected", {left, {WentToLater, {7}, {}}},
        interrupted + "纠正一下，没有跳出函数,跳转到了第:7行\n");
    add("without a turn", {{WentTo, {9}, {}}}, ",跳转到了第9行\n");
    add("broken records",
        {{TurnedAway, {0, 0, 2, 3, 4}, {}},
         {TurnedAway, {1, 0, 2, 3, 4, 5}, {}},
         {Left, {-1, 0, 2, 5, 4}, {}},
         {Left, {}, {}},
         {WentTo, {}, {}},
         {WentToLater, {}, {}},
         {Finished, {8}, {}},
         {Finished, {8, 1}, {}},
         {NoInfo, {}, {}},
         turn},
        turned + went_on + '\n');
  }
  void a_turn_ends_with_where_it_led() {
    QFETCH(QList<PathRecord>, story);
    QFETCH(QString, text);
    RunRecords records = records_of(story);
    static const QRegularExpression turn("在进行.*时，目标函数(.*)，执行在第(.*)行");
    QCOMPARE(print_trace_info_of_paths_text(targets_, records).replace(turn, "TURN \\1 \\2 "),
             text);
  }

  void a_start_line_that_was_not_reached_is_told_alone() {
    RunRecords records = records_of(path_story());
    records.wait_for_trace_other_start_linenos = {7};
    QCOMPARE(print_trace_info_of_paths_text(targets_, records), "Line 2 was not executed.");
    QCOMPARE(records.target_paths.size(), 1);
  }

 private:
  static RunRecords records_of(const QList<PathRecord>& story) {
    RunRecords records;
    records.wait_for_trace_other_start_linenos = {2};
    records.target_paths = {{{2, {}, {"check"}}, {4, {}, {}}, {8, {}, {"load"}}}};
    records.store_trace_info = story;
    return records;
  }

  TraceTargets targets_;
};

const AddTest<RunNarrationTest> add("run_narration_test");
#include "run_narration_test.moc"
