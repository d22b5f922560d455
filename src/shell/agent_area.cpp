#include "shell/agent_area.h"

#include <QDialog>

#include "assist/debugging/debug_file_dialog.h"
#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/conversation.h"
#include "canvas/editing/ai_area_text.h"
#include "canvas/search/scene_navigation.h"
#include "run/processes/canvas_writing.h"
#include "shell/ai/ai_area.h"
#include "shell/bottom_docks.h"

namespace {

DebugRecords records_of(RunTrace& trace) {
  return {trace.agent, trace.targets, trace.records, trace.analyzer};
}

// Of a conversation, what stands below the last answer.
QString last_question(const QString& conversation) {
  QStringList lines;
  TalkLine talk_line = TalkLine::None;
  for (const QString& line : conversation.split('\n')) {
    talk_line = talk_line_of(line, talk_line);
    if (talk_line != TalkLine::Question || line.trimmed() == question_head)
      lines.clear();
    else if (!lines.isEmpty() || !is_blank(line))
      lines += line;
  }
  return strip_right(lines.join('\n'));
}

void put_away(QDialog* dialog) {
  if (!dialog) return;
  dialog->hide();  // without an answer
  dialog->deleteLater();
}

}  // namespace

AgentArea::AgentArea(CanvasHost& host, AiArea& ai_area, BottomDocks& docks,
                     const QString& scraper_folder)
    : answers(ai_area.relay, host, *this, scraper_folder),
      debug_agent(ai_area.relay, host, *this, *this, records_of(docks.project_runner.trace)),
      host_(host),
      ai_area_(ai_area),
      docks_(docks) {
  connect(&ai_area, &AiArea::debugging_wanted, &debug_agent, &DebugAgent::debug_agent);
  connect(&ai_area, &AiArea::other_possibilities_wanted, &debug_agent,
          &DebugAgent::try_ask_ai_for_other_possibilities);
  connect(&ai_area, &AiArea::run_done, &debug_agent, &DebugAgent::upload_debug_result);
  connect(&answers, &AgentAnswers::other_answered, &debug_agent, &DebugAgent::process_fuwuqi_info);
  connect(&answers, &AgentAnswers::code_changed, &debug_agent.runs, &DebugRuns::watch_new_code);
  connect(&docks.project_runner, &ProjectRunner::upload_debug_result_Signal, &debug_agent.runs,
          &DebugRuns::take_ended_run);
  connect(&docks.project_runner, &ProjectRunner::stop_wanted, &debug_agent.runs,
          &DebugRuns::end_rounds);
}

void AgentArea::tell(const UiText& text) { ai_area_.dock.notes.tell(text); }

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

void AgentArea::show_step(const DebugStep& step) {
  put_away(lines_dialog_);  // it belongs to the last one
  ai_area_.dock.notes.show_step(step);
}

QString AgentArea::show_question(const QString& question) {
  return ai_area_.show_question(question);
}

QString AgentArea::written_question() { return last_question(ai_area_text(ai_area_.dock.scene())); }

void AgentArea::choose_file_for_debug_agent(const UiText& window_title, const QString& file,
                                            const std::function<void(const QString&)>& chosen) {
  put_away(file_dialog_);
  const auto working_file = [this] {
    const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
    return scene ? scene->canvas_widget()->widget_file_path : QString();
  };
  const CanvasHostState& state = host_.state;
  file_dialog_ =
      choose_debug_file(host_.window(), state.language,
                        {.window_title = window_title,
                         .file = file,
                         .working_file = working_file,
                         .folder = state.folder_path,
                         .history_file = state.res_path() + "/choose_debug_file_history.txt"},
                        chosen);
  connect(file_dialog_, &QDialog::rejected, this, [chosen] { chosen({}); });
}

void AgentArea::show_debug_agent_dialog(const DebugQuestion& question,
                                        const std::function<void(const GivenQuestion&)>& given) {
  const bool is_open = question_dialog_ && question_dialog_->isVisible();
  if (is_open && question.trace_target_file == file_in_question_) {
    question_dialog_->raise();  // the user may have written much in it
    return question_dialog_->activateWindow();
  }
  put_away(question_dialog_);
  file_in_question_ = question.trace_target_file;
  question_dialog_ =
      ::show_debug_agent_dialog(host_.window(), host_.state.language, question, given);
}

void AgentArea::input_function_lines_dialog(const UiText& labeltext, const OfferedLines& lines,
                                            const GivenLineRange& given) {
  put_away(lines_dialog_);
  lines_dialog_ = ::input_function_lines_dialog(host_.window(), host_.state.language, labeltext,
                                                shown_lines(lines), given);
}

void AgentArea::select_function_lines_dialog(const OfferedLines& lines,
                                             const GivenSelection& given) {
  put_away(lines_dialog_);
  lines_dialog_ = ::select_function_lines_dialog(host_.window(), host_.state.language,
                                                 shown_lines(lines), given);
}

// Their file comes into sight, where the user can look at each of them.
OfferedLines AgentArea::shown_lines(OfferedLines lines) {
  if (!lines.functions.isEmpty())
    host_.open_py_file(docks_.project_runner.trace.agent.source_code_info.file, {});
  lines.jump_to_lineno_from_outside = [this](int lineno) {
    return jump_to_lineno_from_outside(lineno);
  };
  return lines;
}

int AgentArea::jump_to_lineno_from_outside(int lineno) {
  const QString& file = docks_.project_runner.trace.agent.source_code_info.file;
  for (CanvasWidget* canvas : host_.canvas_widgets()) {
    if (canvas->widget_file_path != file) continue;
    host_.show_hidden_canvas(canvas);
    return canvas->canvas_scene()->navigation().jump_to_lineno_from_outside(lineno);
  }
  return 0;
}

void AgentArea::clear_handle_input_trace_info() {
  docks_.project_runner.trace.clear_handle_input_trace_info();
}
