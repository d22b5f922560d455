#include "analysis/runs/run_records.h"

#include "test_registry.h"

class RunRecordsTest : public QObject {
  Q_OBJECT
 private slots:
  void starting_over_forgets_what_no_longer_holds_data() {
    using Operation = void (*)(const DebugRecords&);
    QTest::addColumn<Operation>("start_over");
    QTest::addColumn<QString>("left");
    const auto add = [](const char* name, Operation start_over, const char* left) {
      QTest::newRow(name) << start_over << QString(left);
    };
    add(
        "another file",
        [](const DebugRecords& records) {
          begin_debug_target({"new.py", "a = 2"}, records);
        },
        "target new.py, text a = 2");
    add(
        "the same file with another text",
        [](const DebugRecords& records) {
          begin_debug_target({"old.py", "a = 2"}, records);
        },
        "target old.py, text a = 2, definitions");
    add(
        "another question",
        [](const DebugRecords& records) {
          begin_debug_question({"bug", "", ""}, records);
        },
        "bug, target old.py, text a = 1, question, waits for a run, open paths, told paths, path, "
        "start 7, other starts, functions, lines, printed, definitions");
    add("no question", restart_debug_again,
        "follows paths, target old.py, text a = 1, question, waits for a run, open paths, "
        "told paths, path, start 7, other starts, functions, lines, printed, definitions");
    add("the question was left", leave_debug_question,
        "target old.py, text a = 1, lines, printed, definitions");
  }
  void starting_over_forgets_what_no_longer_holds() {
    using Operation = void (*)(const DebugRecords&);
    QFETCH(Operation, start_over);
    DebugAgentState agent{.debug_agent_stage = DebugAgentState::Stage::PathsTold,
                          .question_type = {"check", "runyes", ""},
                          .question_for_debug_agent = "Why?",
                          .source_code_info = {"old.py", "a = 1"},
                          .wait_for_run_done_flag = true,
                          .info_query_dict_store = JsonObject{{"stage", "ask_for_run"}},
                          .path_info_store = "It turned away."};
    TraceTargets targets;
    targets.trace_target_file = "old.py";
    targets.runed_times = true;
    targets.trace_shortest_path = JsonArray{7, 9};
    targets.trace_start_lineno = 7;
    targets.other_start_linenos = {12};
    targets.trace_inside_chain_functions = JsonArray{7};
    targets.trace_inside_line_dict = {{{"f", 7}, {8}}};
    RunRecords records;
    records.printed_info.append(u"5");
    CodeIndexHolder analyzer;
    analyzer.defined_func_and_class_name_lineno = {{7, "f"}};
    const DebugRecords all{agent, targets, records, analyzer};
    start_over(all);
    QTEST(left_of(all), "left");
  }

 private:
  static QString left_of(const DebugRecords& all) {
    const auto& [agent, targets, records, analyzer] = all;
    QStringList left{agent.question_type.value(0),
                     agent.follows_paths() ? "follows paths" : "",
                     targets.runed_times ? "a run" : "",
                     "target " + targets.trace_target_file,
                     "text " + agent.source_code_info.text,
                     agent.question_for_debug_agent.isEmpty() ? "" : "question",
                     agent.wait_for_run_done_flag ? "waits for a run" : "",
                     agent.info_query_dict_store.is_null() ? "" : "open paths",
                     agent.path_info_store.isEmpty() ? "" : "told paths",
                     targets.trace_shortest_path.is_null() ? "" : "path",
                     targets.trace_start_lineno == 0
                         ? ""
                         : "start " + QString::number(targets.trace_start_lineno),
                     targets.other_start_linenos.isEmpty() ? "" : "other starts",
                     targets.trace_inside_chain_functions.is_null() ? "" : "functions",
                     targets.trace_inside_line_dict.isEmpty() ? "" : "lines",
                     records.printed_info.text().isEmpty() ? "" : "printed",
                     analyzer.defined_func_and_class_name_lineno.isEmpty() ? "" : "definitions"};
    left.removeAll("");
    return left.join(", ");
  }
};

const AddTest<RunRecordsTest> add("run_records_test");
#include "run_records_test.moc"
