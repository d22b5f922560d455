#include "assist/debugging/debug_runs.h"

#include "assist/debugging/debug_agent_texts.h"
#include "assist/debugging/run_information.h"
#include "assist/debugging/run_narration.h"
#include "assist/debugging/run_request.h"
#include "base/background.h"
#include "base/python_text.h"
#include "canvas/canvas_host.h"

DebugRuns::DebugRuns(DebugTalk& talk, CanvasHost& host, AgentWindow& window,
                     DebugAgentWindow& dialogs, const DebugRecords& records)
    : talk_(talk), host_(host), window_(window), dialogs_(dialogs), records_(records) {}

void DebugRuns::collect_ask_for_run_info(const Json& info_query_dict) {
  clear_trace_info(records_.run, records_.targets);
  ask_for_run(info_query_dict, has_run() ? another_look_wanted_text() : run_wanted_text());
}

void DebugRuns::ask_for_run(const Json& info_query_dict, const UiText& text) {
  if (!::collect_ask_for_run_info(info_query_dict, records_)) return send_run_information();
  if (host_.state.vibe_coding) return run_and_watch();
  dialogs_.clear_handle_input_trace_info();
  wait_for_run(text);
}

void DebugRuns::run_for_parameter_again() {
  records_.agent.debug_agent_stage = Stage::SecondValueRun;
  records_.targets.runed_times = false;
  host_.state.vibe_coding ? run_and_watch() : wait_for_run(another_look_wanted_text());
}

void DebugRuns::watch_new_code(const QString& file) {
  if (!talk_.is_open() || file != records_.agent.source_code_info.file) return;
  records_.agent.debug_agent_stage = Stage::ValueRun;
  records_.agent.info_query_dict_store = {};
  records_.agent.path_info_store.clear();  // of the old code
  records_.targets.runed_times = false;
  show_watched_run();
}

void DebugRuns::run_and_watch() {
  show_watched_run();
  window_.run_target(records_.agent.source_code_info.file);
}

void DebugRuns::show_watched_run() {
  const QString name = QFileInfo(records_.agent.source_code_info.file).fileName();
  show_run_step(ui_text("The server agent watches %1 run and goes on when it has ended. "
                        "After “Stop”, click “Run Done”, and after another program “Run”.",
                        "服务器智能体正在观察 %1 的运行，结束后会继续。停止它后，请点击“运行完成”；"
                        "运行其他程序后，请点击“运行”。")
                    .arg(name));
}

void DebugRuns::wait_for_run(const UiText& text) {
  records_.agent.wait_for_run_done_flag = true;
  show_run_step(text);
}

void DebugRuns::show_run_step(const UiText& text) {
  const auto run = [this] { window_.run_target(records_.agent.source_code_info.file); };
  talk_.show_step(text, {{ui_text("Run", "运行"), run}, run_done_choice()});
}

DebugStep::Choice DebugRuns::run_done_choice() {
  return {ui_text("Run Done", "运行完成 (run done)"), [this] { emit run_done(); }};
}

bool DebugRuns::has_run() const {
  return records_.targets.runed_times && is_last_run_of_file(records_);
}

void DebugRuns::take_ended_run() {
  if (talk_.awaits_answer()) return;
  telling_step_ = talk_.step();
  talk_.when_free([this] { take_run(); });  // else it would come in the place of another question
}

void DebugRuns::take_run() {
  DebugAgentState& agent = records_.agent;
  agent.wait_for_run_done_flag = false;
  if (!has_run())
    return talk_.refuse(agent.follows_paths()
                            ? ui_text("Please run program first.", "请先运行程序。")
                            : ui_text("You haven't run the program yet.", "您还没有运行程序。"));
  if (records_.run.is_told && is_telling())
    return talk_.refuse(ui_text(
        "This operation will be ignored because it is waiting for the answer to the last question.",
        "正在等待上一个问题的回答，此操作将被忽略。"));
  if (has_only_defined_functions() && talk_.step() != module_step_) return ask_for_run_of_user();
  if (agent.follows_paths() && !take_paths()) return;
  if (agent.debug_agent_stage == Stage::ValueRun &&
      !records_.run.class_attribute_trace_target.isEmpty())
    return run_for_parameter_again();
  if (checks_with_run(agent)) return emit check_has_run();
  send_run_information();
}

bool DebugRuns::has_only_defined_functions() const {
  const RunRecords& run = records_.run;
  return !records_.analyzer.all_functions.isEmpty() && run.collect_call_list_set.isEmpty() &&
         is_blank(run.printed_info.text());
}

// What a module does wrong shows in the programs that import it.
void DebugRuns::ask_for_run_of_user() {
  const QString name = QFileInfo(records_.agent.source_code_info.file).fileName();
  talk_.show_step(
      ui_text(
          "No function of %1 was called. Run the program that uses them, for example with "
          "“Run Project”, and click “Run Done” when it has ended.",
          "%1 中没有函数被调用。请运行使用它们的程序，例如点击“运行项目”，结束后点击“运行完成”。")
          .arg(name),
      {run_done_choice()});
  module_step_ = talk_.step();
}

// Keeps what has happened on them. False when the agent is not to hear of it now.
bool DebugRuns::take_paths() {
  auto& [agent, targets, run, analyzer] = records_;
  if (agent.debug_agent_stage == Stage::PathsTold) {
    talk_.refuse(ui_text("The server agent waits for no run. “Continue&More” asks for other paths.",
                         "服务器智能体没有在等待运行。点击“继续提问”可分析其他路径。"));
    return false;
  }
  agent.path_info_store +=
      print_trace_info_of_paths_text(targets, run) + '\n' + run.printed_info.text();
  if (agent.info_query_dict_store.is_null()) {
    agent.debug_agent_stage = Stage::PathsTold;
    return true;
  }
  const Json paths_left = std::exchange(agent.info_query_dict_store, {});
  agent.debug_agent_stage = Stage::None;
  targets.trace_start_lineno = 0;
  clear_trace_info(run, targets);
  ask_for_run(paths_left, another_look_wanted_text());
  return false;
}

void DebugRuns::send_run_information() {
  talk_.end_step();
  telling_step_ = talk_.step();
  records_.run.is_told = true;
  in_background(this, run_information(records_, host_.state.language),
                [this, step = talk_.step()](const JsonObject& information) {
                  if (step == talk_.step()) talk_.send(information);
                });
}

void DebugRuns::end_rounds(const QString& stopped_file) {
  const bool is_own =
      stopped_file.isEmpty() || stopped_file == records_.agent.source_code_info.file;
  if (is_own && is_telling() && host_.state.vibe_coding) talk_.leave();
}
