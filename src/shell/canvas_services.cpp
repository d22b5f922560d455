#include "shell/canvas_services.h"

#include <QApplication>
#include <QPushButton>

#include "run/console/console_dock.h"
#include "shell/ai/ai_area.h"
#include "shell/assist_area.h"
#include "shell/bottom_docks.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/files/project_files.h"
#include "shell/look/messenger.h"
#include "shell/search/line_jump_window.h"
#include "shell/search/search_canvas_view.h"
#include "shell/search/search_session.h"
#include "shell/voice/voice_area.h"

CanvasServices::CanvasServices(const QString& up_res_path, QWidget& window, Messenger& messenger,
                               const AnsweringServices& services)
    : window_(window), messenger_(messenger), services_(services) {
  state.up_res_path = up_res_path;
  state.pics_path = up_res_path + "/Plenwick_pics";
}

void CanvasServices::message_box(const UiText& text) { messenger_.show_tips(text); }

void CanvasServices::show_message(QWidget* over, const UiText& text, int duration) {
  // Who works on a canvas in a smaller window looks there.
  QWidget* active = QApplication::activeWindow();
  if (active && !active->isModal() && !active->isAncestorOf(over)) {
    auto* canvas = active->findChild<SearchCanvasView*>();
    over = canvas && canvas->isVisible() ? canvas : active;  // not over what is typed there
  }
  messenger_.show_message(over, text, duration);
}

// The question comes up by itself, so the answer to somebody's next Enter has to be harmless.
void CanvasServices::ask(const UiText& question, const UiText& yes, const UiText& no,
                         const std::function<void(bool)>& answer) {
  messenger_.message_box(
      {.text = question, .accept_word = yes, .cancel_word = no, .cancel_is_default = true},
      [answer](std::optional<bool> accepted, const QString&) { answer(accepted.value_or(false)); });
}

void CanvasServices::open_py_file(const QString& path,
                                  const std::function<void(CanvasWidget*)>& then) {
  services_.files.open_py_file(path, then);
}

void CanvasServices::open_behind(const QString& path,
                                 const std::function<void(CanvasWidget*)>& then) {
  services_.files.open_behind(path, then);
}

QList<CanvasWidget*> CanvasServices::canvas_widgets() {
  return services_.registry.canvas_widgets();
}

CanvasScene* CanvasServices::get_non_folder_the_last_paint_scene() {
  return services_.registry.get_non_folder_the_last_paint_scene();
}

void CanvasServices::show_hidden_canvas(CanvasWidget* canvas) {
  services_.registry.show_hidden_canvas(canvas);
}

void CanvasServices::close_huabu_from_voice(CanvasWidget* canvas) {
  services_.registry.hide_canvas(*canvas);
}

void CanvasServices::show_matched_info(const UiText& title, const QList<FoundLine>& lines) {
  services_.search.show_matched_info(title, lines);
}

void CanvasServices::show_past_edit_lines() { services_.search.show_past_edit_lines(); }

void CanvasServices::show_tips_of_syntax(CanvasScene& scene) {
  services_.search.show_tips_of_syntax(scene, services_.assist.checks.missing_check());
}

void CanvasServices::tips_changed(CanvasScene& scene) {
  services_.search.tips_changed(scene, services_.assist.checks.missing_check());
}

void CanvasServices::open_search_window_for_widget(CanvasWidget* canvas) {
  services_.search.open_search_window_for_widget(canvas);
}

void CanvasServices::add_lines_for_ai_scene(const QString& text) {
  services_.ai.dock.add_lines_for_ai_scene(text);
}

QString CanvasServices::new_code_from_ai() { return services_.ai.new_code_from_ai(); }

void CanvasServices::show_subwindow(CanvasScene& scene, const LinePtr& line) {
  services_.line_jumps.show_subwindow(scene, line);
}

// A console without what would change or close it.
QTextEdit* CanvasServices::make_text_pane(const QString& title) {
  auto* dock = new ConsoleOutputDock(state, title);
  dock->setFeatures(QDockWidget::NoDockWidgetFeatures);
  dock->terminal_command_button->hide();
  dock->clear_button->hide();
  dock->search_line_edit->setPlaceholderText(ui_text("Find", "查找").in(state.language));
  return dock->console_output;
}

bool CanvasServices::check_debugpy_started() {
  return services_.docks.debugger.check_debugpy_started();
}

void CanvasServices::breakpoints_changed(CanvasScene& scene) {
  services_.docks.debugger.breakpoints_changed(scene);
}

void CanvasServices::clear_all_button_widgets() {
  services_.voice.widgets.clear_all_button_widgets();
}

WordHelpers& CanvasServices::word_helpers() { return services_.voice.widgets; }

SuggestionSource& CanvasServices::suggestion_source() { return services_.assist.agent; }

VoiceInput& CanvasServices::voice_input() { return services_.voice.session; }
