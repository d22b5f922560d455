#include "analysis/runs/trace_reports.h"

#include "analysis/runs/path_story.h"
#include "test_registry.h"

namespace {

struct Run {
  RunRecords records;
  TraceTargets targets;

  explicit Run(const QStringList& reports) { take(reports); }
  void take(const QStringList& reports) {
    for (const QString& report : reports) take_trace_report(report, records, targets);
  }

  // All that reports can change.
  QString text() const {
    QString text;
    QDebug out(&text);
    out.nospace() << records.traced_files << records.trace_line_dict << records.runed_edges
                  << records.collect_call_list_set << records.all_functions_called
                  << records.now_trace_callno << records.wait_for_trace_other_start_linenos
                  << records.out_paths << records.eval_expresstion_err_list
                  << records.marks_are_incomplete << records.store_trace_info.size()
                  << records.store_trace_info_finished.size() << targets.trace_inside_line_dict
                  << targets.trace_functions_called_back_list_info
                  << targets.trace_eval_info.first.size() << targets.trace_eval_info.last.size();
    return text;
  }
};

}  // namespace

class TraceReportsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_path_is_told_in_records() {
    const Run run({"start_trace 2 11", "parameter = check(x=1)", "path -1 0 0 2 3 4 5",
                   "condition = x > 3 is false (x=1)", "path -2 0 0 2 5 4", "path 10 11",
                   "parameter = check(x=5)", "parameter = load(n=5)", "whole finished 8 0"});
    QVERIFY(run.records.store_trace_info == path_story());
    QVERIFY(run.records.store_trace_info_finished ==
            QList{PathRecord({PathRecord::Finished, {8, 0}, {}})});
    QCOMPARE(run.records.wait_for_trace_other_start_linenos, QList{2});
    QCOMPARE(run.records.out_paths, QList{0});
  }

  void lines_are_kept_in_order_by_file() {
    const Run run({"file 1 /tmp/my shop.py", "file 2 /tmp/b.py", "ran 1 3", "ran 2 7", "ran 1 1",
                   "ran 1 12", "ran 1 2", "ran 1 3"});
    QCOMPARE(run.records.trace_line_dict,
             (QMap<QString, QList<int>>{{"/tmp/my shop.py", {1, 2, 3, 12}}, {"/tmp/b.py", {7}}}));
  }

  void the_file_for_which_the_agent_waits_counts_once() {
    Run run({});
    run.records.awaited_file = "/tmp/a.py";
    run.take({"file 1 /tmp/b.py"});
    QVERIFY(!run.targets.runed_times);
    run.take({"file 2 /tmp/a.py"});
    QVERIFY(run.targets.runed_times);
    run.targets.runed_times = false;  // the agent asks for another run
    run.take({"file 2 /tmp/a.py"});
    QVERIFY(!run.targets.runed_times);
  }

  void calls_grow_the_graph() {
    Run run({"settrace_call : 1 77 check -1 2", "settrace_call : 2 77 load 4 8", "start_trace 8 4",
             "settrace_call : 3 77 load 4 8", "settrace_call : 4 78 check 9 2"});
    const QList<GraphEdge> calls{{-1, 2}, {4, 8}, {9, 2}};
    QCOMPARE(run.records.runed_edges, calls);
    QCOMPARE(run.records.runed_edges_set, QSet<GraphEdge>(calls.begin(), calls.end()));
    QVERIFY(run.records.cfg == build_digraph({}, calls));
    QCOMPARE(run.records.collect_call_list_set, QSet({2, 8}));
    QCOMPARE(run.records.now_trace_callno, 4);
    const QList<QList<TraceTargets::Function>> functions{{{"check", 2}, {"load", 8}},
                                                         {{"check", 2}}};
    QCOMPARE(run.records.all_functions_called, functions);
  }

  void values_go_to_who_asked_for_them() {
    Run run({});
    run.records.agent_values = {{5, "total"}};
    run.take({"After line local value: lineno 5 total value:1",
              "After line local value: lineno 6 total value: a value:'2' ",
              "After line local value: lineno 5 total [b.py] value:",
              "eval expresstion: lineno 7 x in [1, 2] value:True"});
    run.take({"eval err: lineno 7 y + 1 error:NameError: y", "inside_line 2 3 check",
              "inside_line 8 9 load", "inside_line 2 5 check", "call_chain main(40) -> load(8)"});
    const QList<TracedValue> values{{5, "total", "1"},
                                    {6, "total", "a value:'2'", true},
                                    {5, "total [b.py]", "", true},
                                    {7, "x in [1, 2]", "True"}};
    QVERIFY(run.targets.trace_eval_info.all() == values);
    QCOMPARE(run.records.eval_expresstion_err_list,
             QStringList("lineno 7 y + 1 error:NameError: y"));
    const QList<std::pair<TraceTargets::Function, QList<int>>> inside{{{"check", 2}, {3, 5}},
                                                                      {{"load", 8}, {9}}};
    QCOMPARE(run.targets.trace_inside_line_dict, inside);
    QCOMPARE(run.targets.trace_functions_called_back_list_info, QStringList("main(40) -> load(8)"));
  }

  void the_last_values_take_the_place_of_those_told_before() {
    Run run({"eval expresstion: lineno 7 x + 1 value:1", "left_out 0 lineno 7 x + 1",
             "eval expresstion: lineno 7 x + 1 value:2", "eval expresstion: lineno 7 x + 1 value:3",
             "eval expresstion: lineno 8 x value:1"});
    run.take({"left_out 6 lineno 7 x + 1", "eval expresstion: lineno 7 x + 1 value:9"});
    const QList<TracedValue> values{
        {7, "x + 1", "1"}, {8, "x", "1"}, {7, "x + 1", "", false, 6}, {7, "x + 1", "9"}};
    QVERIFY(run.targets.trace_eval_info.all() == values);
  }

  void reports_that_do_not_fit_change_nothing() {
    const QStringList broken{"",
                             "hello",
                             "file",
                             "file x /tmp/a.py",
                             "ran 1",
                             "ran 1 2 3",
                             "ran 1 x",
                             "ran 9 2",
                             "settrace_call",
                             "settrace_call : 1 77 check 2",
                             "settrace_call : 1 77 two words 4 8",
                             "settrace_call : 1 77 check x 2",
                             "inside_line 2 check",
                             "inside_line 2 3",
                             "eval expresstion: lineno x total value:1",
                             "eval expresstion: total value:1",
                             "After line local value: lineno 5 total",
                             "After line local value: lineno 5",
                             "eval err: total",
                             "left_out",
                             "left_out 7 total",
                             "left_out x lineno 5 total",
                             "left_out 7 lineno total",
                             "start_trace",
                             "start_trace x",
                             "path",
                             "path 3 4",
                             "path -1 0 0 2 3 4",
                             "path -2 0 0 2 5 4 7",
                             "path 10",
                             "whole finished 8"};
    Run run({"file 1 /tmp/a.py"});
    const QString before = run.text();
    for (const QString& report : broken) {
      run.take({report});
      QVERIFY2(run.text() == before, qPrintable(report));
    }
  }

  void a_flood_of_values_ends_somewhere() {
    Run run({});
    const QString value = "After line local value: lineno 5 total value:" + QString(99'000, 'x');
    for (int i = 0; i < 1000; ++i) run.take({value});
    QCOMPARE_GT(run.targets.trace_eval_info.all().size(), 300);
    QCOMPARE_LT(run.targets.trace_eval_info.all().size(), 400);
  }
};

const AddTest<TraceReportsTest> add("trace_reports_test");
#include "trace_reports_test.moc"
