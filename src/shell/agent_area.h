#pragma once

#include "assist/agent_answers.h"

class AiArea;
class BottomDocks;

// What the server agent changes in this window: the user's tools, their functions while they run,
// and the programs in which it looks for faults.
class AgentArea : public QObject, private AgentWindow {
  Q_OBJECT
 public:
  AgentArea(CanvasHost& host, AiArea& ai_area, BottomDocks& docks, const QString& scraper_folder);

  AgentAnswers answers;

 signals:
  // A new tool may be in the user's folder.
  void tools_changed();

 private:
  void tell(const UiText& text) override;
  void show_answer(const QString& text, const AgentRequest& request) override;
  void show_new_code(const QString& code, const AgentRequest& request,
                     bool offers_comparison) override;
  void forget_new_code() override;
  void tool_made() override { emit tools_changed(); }
  void run_target(const QString& file) override;
  void write_canvases(const std::function<void()>& written) override;

  CanvasHost& host_;
  AiArea& ai_area_;
  BottomDocks& docks_;
};
