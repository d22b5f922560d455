#include "analysis/runs/run_records.h"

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
  static_cast<LineRecords&>(records) = {};
  static_cast<AgentTargets&>(targets) = {};
}

void begin_debug_target(const DebugAgentState::Source& source, const DebugRecords& records) {
  // The agent may say of a file that it sends again that its definitions are the old ones.
  if (source.file != records.agent.source_code_info.file) records.analyzer = {};
  records.agent = {.source_code_info = source};
  clear_trace_record(records.run, records.targets);
  clear_for_trace_new_file_content(records.run, records.targets);
  records.run.printed_info = {};
  records.run.eval_expresstion_err_list.clear();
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
  static_cast<AgentTargets&>(records.targets) = {};
}
