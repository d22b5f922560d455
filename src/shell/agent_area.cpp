#include "shell/agent_area.h"

#include "run/canvas_writing.h"
#include "shell/ai_area.h"
#include "shell/bottom_docks.h"

AgentArea::AgentArea(CanvasHost& host, AiArea& ai_area, BottomDocks& docks,
                     const QString& scraper_folder)
    : answers(ai_area.relay, host, *this,
              {docks.project_runner.trace.agent, docks.project_runner.trace.targets},
              scraper_folder),
      host_(host),
      ai_area_(ai_area),
      docks_(docks) {}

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
