#include "assist/debugging/run_information.h"

#include "analysis/runs/trace_record_text.h"
#include "assist/debugging/trace_log.h"
#include "base/python_text.h"
#include "base/python_value.h"

namespace {

QString inside_lines_text(const TraceTargets& targets) {
  QString text;
  for (const auto& [function, linenos] : targets.trace_inside_line_dict) {
    const QList<PythonValue> lines(linenos.begin(), linenos.end());
    text +=
        QString("函数%1 所在行号%2的内部代码行实际执行次序(行号列表)为:%3\n")
            .arg(function.first, QString::number(function.second), PythonValue::list(lines).repr());
  }
  return text;
}

QString call_chains_text(const QStringList& chains) {
  if (chains.isEmpty()) return {};
  return "下面是运行过程中使用frame.f_back搜集到到函数调用链，从左到右依次被调用:\n" +
         chains.join('\n');
}

}  // namespace

bool is_read_at_once(const DebugAgentState& agent) {
  return character_count(agent.source_code_info.text) <= most_characters_at_once;
}

bool checks_with_run(const DebugAgentState& agent) {
  return agent.question_type == QStringList{"check", "runyes", ""};
}

bool is_last_run_of_file(const DebugRecords& records) {
  const RunRecords& run = records.run;
  const QString& file = records.agent.source_code_info.file;
  return run.awaited_file.isEmpty() &&
         (run.target_file == file || run.trace_line_dict.contains(file));
}

std::function<JsonObject()> run_information(const DebugRecords& records, Language language) {
  const TraceTargets& targets = records.targets;
  JsonObject information{
      {"trace_inside_line", inside_lines_text(targets)},
      {"trace_functions_called_back_list_info",
       call_chains_text(targets.trace_functions_called_back_list_info)},
      {"question_for_debug_agent", records.agent.question_for_debug_agent},
      {"eval_info", "no info"},
      {"trace_value_info", collect_trace_value_info(records.run, targets, language)}};
  const QStringList errors = std::exchange(records.run.eval_expresstion_err_list, {});
  if (!errors.isEmpty()) information.set("eval_err", errors.join('\n'));
  information.set("path_info_store", records.agent.path_info_store);
  information.set("printed_info",
                  is_last_run_of_file(records) ? records.run.printed_info.text() : "");

  const bool at_once = is_read_at_once(records.agent);
  const QString query = at_once ? "simple_ask_before_run" : "debug agent";
  information.set(at_once ? "question_type" : "query", query);
  information.set(at_once ? "query" : "question_type", query);
  information.set("message_type", "update_run_info");
  information.set("some_codes", "");
  information.set("run_complete", "Yes");
  return [information, values = targets.trace_eval_info]() mutable {
    if (!values.all().isEmpty()) information.set("eval_info", simplify_trace_log(values));
    return information;
  };
}
