#include "shell/agent_area.h"

#include "shell/ai_area.h"
#include "shell/bottom_docks.h"

AgentArea::AgentArea(CanvasHost& host, Messenger& messenger, AiArea& ai_area, BottomDocks& docks,
                     const QString& scraper_folder)
    : answers(ai_area.relay, host, *this,
              {docks.project_runner.trace.agent, docks.project_runner.trace.targets},
              scraper_folder),
      host_(host),
      messenger_(messenger),
      ai_area_(ai_area),
      docks_(docks) {}

void AgentArea::tell(const UiText&) {}
void AgentArea::show_answer(const QString&, const AgentRequest&) {}
void AgentArea::show_new_code(const QString&, const AgentRequest&, bool) {}
void AgentArea::forget_new_code() {}
void AgentArea::run_target(const QString&) {}
void AgentArea::write_canvases(const std::function<void()>&) {}
void AgentArea::file_changed(const QString&) {}
