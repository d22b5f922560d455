#include "analysis/run_records.h"

#include "analysis/trace_record_text.h"

void begin_debug_target(const QString& trace_target_file, DebugAgentState& agent,
                        TraceTargets& targets, RunRecords& records) {
  agent = {};
  clear_trace_record(records, targets);
  clear_for_trace_new_file_content(records, targets);
  records.printed_info = {};
  records.eval_expresstion_err_list.clear();
  targets.trace_target_file = trace_target_file;
  targets.runed_times = 0;
  targets.trace_shortest_path = {};
  targets.trace_start_lineno = 0;
  targets.trace_end_lineno = 0;
  targets.other_start_linenos.clear();
}

void begin_debug_question(const QStringList& question_type, DebugAgentState& agent,
                          TraceTargets& targets) {
  agent.question_type = question_type;
  agent.debug_agent_stage = {};
  targets.runed_times = 0;
}

void restart_debug_again(DebugAgentState& agent, TraceTargets& targets) {
  agent.question_type.clear();
  targets.runed_times = 0;
}
