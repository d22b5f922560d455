#include "shell/agent_area.h"

#include "run/canvas_writing.h"
#include "shell/ai_area.h"
#include "shell/bottom_docks.h"

namespace {

DebugRecords records_of(RunTrace& trace) {
  return {trace.agent, trace.targets, trace.records, trace.analyzer};
}

}  // namespace

AgentArea::AgentArea(CanvasHost& host, AiArea& ai_area, BottomDocks& docks,
                     const QString& scraper_folder)
    : answers(ai_area.relay, host, *this, scraper_folder),
      debug_agent(ai_area.relay, host, *this, *this, records_of(docks.project_runner.trace)),
      host_(host),
      ai_area_(ai_area),
      docks_(docks) {
  connect(&answers, &AgentAnswers::other_answered, &debug_agent, &DebugAgent::process_fuwuqi_info);
  connect(&answers, &AgentAnswers::code_changed, &debug_agent, &DebugAgent::watch_new_code);
  connect(&docks.project_runner, &ProjectRunner::upload_debug_result_Signal, &debug_agent,
          &DebugAgent::take_ended_run);
}

void AgentArea::tell(const UiText& text) { ai_area_.dock.tell(text); }

void AgentArea::show_answer(const QString& text, const AgentRequest& request) {
  ai_area_.receive_ai_answer(text, request.question, request.target_file);
}

void AgentArea::show_new_code(const QString& code, const AgentRequest& request,
                              bool offers_comparison) {
  ai_area_.receive_new_code(code, request, offers_comparison);
}

void AgentArea::forget_new_code() { ai_area_.forget_new_code(); }

// Without a path, the runner knows that the agent waits for what the run tells.
void AgentArea::run_target(const QString& file) {
  docks_.project_runner.trace.targets.trace_target_file = file;
  docks_.project_runner.try_run_python_project();
}

void AgentArea::write_canvases(const std::function<void()>& written) {
  auto* timer = new QTimer(this);
  timer->callOnTimeout([=, writing = CanvasWriting(host_)] {
    if (!writing.is_over()) return;
    timer->stop();
    timer->deleteLater();
    written();
  });
  timer->start(10);
}

void AgentArea::show_step(const DebugStep&) {}

QString AgentArea::show_question(const QString& question) { return question; }

QString AgentArea::written_question() { return {}; }

void AgentArea::choose_file_for_debug_agent(const UiText&, const QString&,
                                            const std::function<void(const QString&)>&) {}

void AgentArea::show_debug_agent_dialog(const DebugQuestion& question,
                                        const std::function<void(const GivenQuestion&)>& given) {
  ::show_debug_agent_dialog(host_.window(), host_.state.language, question, given);
}

void AgentArea::input_function_lines_dialog(const UiText& labeltext, const OfferedLines& lines,
                                            const GivenLineRange& given) {
  ::input_function_lines_dialog(host_.window(), host_.state.language, labeltext, lines, given);
}

void AgentArea::select_function_lines_dialog(const OfferedLines& lines,
                                             const GivenSelection& given) {
  ::select_function_lines_dialog(host_.window(), host_.state.language, lines, given);
}

void AgentArea::clear_handle_input_trace_info() {
  docks_.project_runner.trace.clear_handle_input_trace_info();
}
