#pragma once

#include <QPointer>

#include "assist/debugging/debug_agent.h"
#include "assist/server/agent_answers.h"

class AiArea;
class BottomDocks;
class QDialog;

// What the server agent changes in this window: the user's tools, their functions while they run,
// and the programs in which it looks for faults.
class AgentArea : public QObject, private AgentWindow, public DebugAgentWindow {
  Q_OBJECT
 public:
  AgentArea(CanvasHost& host, AiArea& ai_area, BottomDocks& docks, const QString& scraper_folder);

  AgentAnswers answers;
  DebugAgent debug_agent;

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

  void show_step(const DebugStep& step) override;
  QString show_question(const QString& question) override;
  QString written_question() override;
  void choose_file_for_debug_agent(const UiText& window_title, const QString& file,
                                   const std::function<void(const QString&)>& chosen) override;
  void show_debug_agent_dialog(const DebugQuestion& question,
                               const std::function<void(const GivenQuestion&)>& given) override;
  void input_function_lines_dialog(const UiText& labeltext, const OfferedLines& lines,
                                   const GivenLineRange& given) override;
  void select_function_lines_dialog(const OfferedLines& lines,
                                    const GivenSelection& given) override;
  void clear_handle_input_trace_info() override;

  OfferedLines shown_lines(OfferedLines lines);
  int jump_to_lineno_from_outside(int lineno);

  CanvasHost& host_;
  AiArea& ai_area_;
  BottomDocks& docks_;
  QPointer<QDialog> file_dialog_;
  QPointer<QDialog> question_dialog_;
  QString file_in_question_;  // there
  QPointer<QDialog> lines_dialog_;
};
