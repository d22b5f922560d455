#include "shell/canvas_services.h"

#include <QPushButton>

#include "run/console_dock.h"
#include "shell/messenger.h"
#include "shell/project_files.h"

void CanvasServices::message_box(const UiText& text) { messenger_.show_tips(text); }

void CanvasServices::show_message(QWidget* over, const UiText& text, int duration) {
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
  if (files_) files_->open_py_file(path, then);
}

// A console without what would change or close it.
QTextEdit* CanvasServices::make_text_pane(const QString& title) {
  auto* dock = new ConsoleOutputDock(state, title);
  dock->setFeatures(QDockWidget::NoDockWidgetFeatures);
  dock->terminal_command_button->hide();
  dock->clear_button->hide();
  return dock->console_output;
}
