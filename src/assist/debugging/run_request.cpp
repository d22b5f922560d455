#include "assist/debugging/run_request.h"

#include "analysis/runs/function_lines.h"
#include "analysis/runs/trace_targets.h"
#include "base/source_text.h"

namespace {

// It begins at its first line unless the agent says otherwise.
void wait_for_paths(const Json& trace_shortest_path, const Json& start,
                    const DebugRecords& records) {
  const int first_line = line_number(trace_shortest_path[0][0]).value_or(0);
  records.agent.debug_agent_stage = DebugAgentState::Stage::PathRun;
  records.agent.wait_for_run_done_flag = true;
  records.targets.trace_shortest_path = trace_shortest_path;
  records.targets.trace_start_lineno = line_number(start).value_or(first_line);
  records.targets.runed_times = false;
  clear_trace_info(records.run, records.targets);
}

// Those of earlier questions about the file stay. They stand under the function around their line.
void watch_expressions(const Json& eval_expression_list, const DebugRecords& records) {
  JsonObject watches = records.targets.eval_expression_list_dict.to_object();
  for (const Json& watch : eval_expression_list) {
    const std::optional<int> line = line_number(watch[0]);
    if (!line) continue;
    QStringList expressions;
    for (const Json& expression : watch[1]) expressions += expression.to_string();
    expressions = filter_safe_expressions(expressions);
    const auto function = find_enclosing_function_range(*line, records.analyzer.all_functions);
    const QString key = QString::number(function ? function->first : 0);
    JsonArray list = watches[key].to_array();
    list += {*line, json_array(expressions), -1};
    watches.set(key, list);
  }
  records.targets.eval_expression_list_dict = watches;
}

}  // namespace

bool collect_ask_for_run_info(const Json& info_query_dict, const DebugRecords& records) {
  auto& [agent, targets, run, analyzer] = records;
  JsonArray paths = info_query_dict["trace_shortest_path_list"].to_array();
  if (!paths.isEmpty()) {
    const Json path = paths.takeLast();
    wait_for_paths(path, {}, records);
    targets.other_start_linenos.clear();
    JsonObject rest = info_query_dict.to_object();
    rest.set("trace_shortest_path_list", paths);
    agent.info_query_dict_store = rest;
    return true;
  }
  agent.info_query_dict_store = {};
  targets.runed_times = false;
  targets.trace_inside_chain_functions = info_query_dict["need_inside_chain_functions"];
  targets.trace_functions_called_back_list = info_query_dict["functions_called"];
  watch_expressions(info_query_dict["eval_expression_list"], records);
  targets.func_lineno_var_trace_dict = info_query_dict["parameters_change"];
  const JsonArray wanted = traced_functions(
      JsonArray{targets.trace_inside_chain_functions, targets.trace_functions_called_back_list,
                targets.eval_expression_list_dict, targets.func_lineno_var_trace_dict});
  agent.debug_agent_stage =
      wanted.isEmpty() ? DebugAgentState::Stage::None : DebugAgentState::Stage::ValueRun;
  return !wanted.isEmpty();
}

void follow_paths(const Json& answer, const DebugRecords& records) {
  wait_for_paths(answer["trace_shortest_path"], answer["trace_start_lineno"], records);
  records.agent.info_query_dict_store = {};
  records.targets.other_start_linenos = line_numbers(answer["other_start_linenos"]);
}
