#include "analysis/run_records.h"

#include "test_registry.h"

class RunRecordsTest : public QObject {
  Q_OBJECT
 private slots:
  void starting_over_forgets_what_no_longer_holds_data() {
    using Operation = void (*)(DebugAgentState&, TraceTargets&, RunRecords&);
    QTest::addColumn<Operation>("start_over");
    QTest::addColumn<QString>("left");
    const auto add = [](const char* name, Operation start_over, const char* left) {
      QTest::newRow(name) << start_over << QString(left);
    };
    add(
        "another file",
        [](DebugAgentState& agent, TraceTargets& targets, RunRecords& records) {
          begin_debug_target("new.py", agent, targets, records);
        },
        "target new.py");
    add(
        "another question",
        [](DebugAgentState& agent, TraceTargets& targets, RunRecords&) {
          begin_debug_question({"bug", "", ""}, agent, targets);
        },
        "bug, target old.py, text, question, waits for a run, open paths, told paths, path, "
        "start 7, other starts, functions, lines, printed");
    add(
        "no question",
        [](DebugAgentState& agent, TraceTargets& targets, RunRecords&) {
          restart_debug_again(agent, targets);
        },
        "run_for_path_error 1, target old.py, text, question, waits for a run, open paths, "
        "told paths, path, start 7, other starts, functions, lines, printed");
  }
  void starting_over_forgets_what_no_longer_holds() {
    using Operation = void (*)(DebugAgentState&, TraceTargets&, RunRecords&);
    QFETCH(Operation, start_over);
    DebugAgentState agent{.debug_agent_stage = {"run_for_path_error", 1},
                          .question_type = {"check", "runyes", ""},
                          .question_for_debug_agent = "Why?",
                          .source_code_info = "a = 1\n",
                          .wait_for_run_done_flag = true,
                          .info_query_dict_store = JsonObject{{"stage", "ask_for_run"}},
                          .path_info_store = "It turned away."};
    TraceTargets targets;
    targets.trace_target_file = "old.py";
    targets.runed_times = 1;
    targets.trace_shortest_path = JsonArray{7, 9};
    targets.trace_start_lineno = 7;
    targets.other_start_linenos = {12};
    targets.trace_inside_chain_functions = JsonArray{7};
    targets.trace_inside_line_dict = {{{"f", 7}, {8}}};
    RunRecords records;
    records.printed_info.append(u"5");
    start_over(agent, targets, records);
    QTEST(left_of(agent, targets, records), "left");
  }

 private:
  static QString left_of(const DebugAgentState& agent, const TraceTargets& targets,
                         const RunRecords& records) {
    const auto& [stage, step] = agent.debug_agent_stage;
    QStringList left{agent.question_type.value(0),
                     stage.isEmpty() ? "" : stage + ' ' + QString::number(step),
                     targets.runed_times == 0 ? "" : "a run",
                     "target " + targets.trace_target_file,
                     agent.source_code_info.isEmpty() ? "" : "text",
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
                     records.printed_info.text().isEmpty() ? "" : "printed"};
    left.removeAll("");
    return left.join(", ");
  }
};

const AddTest<RunRecordsTest> add("run_records_test");
#include "run_records_test.moc"
