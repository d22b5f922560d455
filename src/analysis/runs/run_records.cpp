#include "analysis/runs/run_records.h"

namespace {

void forget_targets(TraceTargets& targets) {
  targets.runed_times = false;
  targets.trace_shortest_path = {};
  targets.trace_start_lineno = 0;
  targets.trace_end_lineno = 0;
  targets.other_start_linenos.clear();
  targets.trace_inside_chain_functions = {};
  targets.trace_functions_called_back_list = {};
  targets.func_lineno_var_trace_dict = {};
  targets.eval_expression_list_dict = {};
}

}  // namespace

QList<TracedValue> TracedValues::all() const {
  QList<TracedValue> values = first;
  for (const QList<TracedValue>& told : last) values += told.sliced(told[0].left_out > 0 ? 0 : 1);
  return values;
}

void clear_trace_info(RunRecords& records, TraceTargets& targets) {
  targets.trace_eval_info = {};
  records.unfit_trace_item_list.clear();
}

void clear_trace_record(RunRecords& records, TraceTargets& targets) {
  clear_trace_info(records, targets);
  records.trace_line_dict.clear();
  targets.trace_inside_line_dict.clear();
  targets.trace_functions_called_back_list_info.clear();
  records.all_functions_called = RunRecords().all_functions_called;
}

void clear_for_trace_new_file_content(RunRecords& records, TraceTargets& targets) {
  RunRecords rest;
  rest.printed_info = records.printed_info;
  rest.target_file = records.target_file;
  rest.traced_files = records.traced_files;  // a program that still runs has told them
  rest.marks_are_incomplete = records.marks_are_incomplete;
  rest.agent_values = records.agent_values;
  rest.eval_expresstion_err_list = records.eval_expresstion_err_list;
  rest.class_attribute_trace_target = records.class_attribute_trace_target;
  rest.unfit_trace_item_list = records.unfit_trace_item_list;
  records = rest;
  targets.trace_inside_chain_functions = {};
  targets.trace_functions_called_back_list = {};
  targets.func_lineno_var_trace_dict = {};
  targets.eval_expression_list_dict = {};
}

void begin_debug_target(const DebugAgentState::Source& source, const DebugRecords& records) {
  // The agent may say of a file that it sends again that its definitions are the old ones.
  if (source.file != records.agent.source_code_info.file) records.analyzer = {};
  records.agent = {.source_code_info = source};
  clear_trace_record(records.run, records.targets);
  clear_for_trace_new_file_content(records.run, records.targets);
  records.run.printed_info = {};
  records.run.eval_expresstion_err_list.clear();
  forget_targets(records.targets);
  records.targets.trace_target_file = source.file;
}

void begin_debug_question(const QStringList& question_type, const DebugRecords& records) {
  records.agent.question_type = question_type;
  records.agent.debug_agent_stage = {};
  records.targets.runed_times = false;
}

void restart_debug_again(const DebugRecords& records) {
  records.agent.question_type.clear();
  records.targets.runed_times = false;
}

void leave_debug_question(const DebugRecords& records) {
  records.agent = {.source_code_info = records.agent.source_code_info};
  forget_targets(records.targets);
}
