#include "shell/spoken_window.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QDockWidget>
#include <QLineEdit>

#include "assist/questions/answer_wait.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/search/scene_search_bar.h"
#include "shell/ai/ai_area.h"
#include "shell/bottom_docks.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/look/main_menu_bar.h"
#include "shell/project_pane.h"
#include "shell/search/search_session.h"
#include "shell/voice/voice_area.h"
#include "voice/fields/voice_line_edit.h"

namespace {

using Role = QDialogButtonBox::ButtonRole;

// What stands over the main window and has to be left before the user is back there. Docks belong
// to that window, also when they float.
QWidget* window_in_front() {
  QWidget* modal = QApplication::activeModalWidget();
  QWidget* active = QApplication::activeWindow();
  const bool stands_over = active && !qobject_cast<QDockWidget*>(active) &&
                           (active->windowType() == Qt::Dialog || active->windowType() == Qt::Tool);
  return modal || !stands_over ? modal : active;
}

QDialog* dialog_in_front() { return qobject_cast<QDialog*>(window_in_front()); }

bool click_button(const QDialog* dialog, Role role, Role same_role) {
  const auto* buttons = dialog ? dialog->findChild<QDialogButtonBox*>() : nullptr;
  if (!buttons) return false;
  for (QAbstractButton* button : buttons->buttons()) {
    const Role its_role = buttons->buttonRole(button);
    if (button->isHidden() || !button->isEnabled() || (its_role != role && its_role != same_role))
      continue;
    button->click();
    return true;
  }
  return false;
}

// Notes and windows with code have no cancel button, but can be closed.
bool leave_window_in_front(bool answers) {
  QWidget* window = window_in_front();
  if (!window) return false;
  QWidget* around = window->parentWidget();
  const bool has_left = (answers && click_button(dialog_in_front(), QDialogButtonBox::RejectRole,
                                                 QDialogButtonBox::NoRole)) ||
                        window->close();
  if (has_left && around) around->activateWindow();
  return has_left;
}

bool ends_like_a_word(const QString& text) {
  return !text.isEmpty() && text.back().isLetterOrNumber();
}

}  // namespace

VoiceLineEdit& SpokenWindow::zimu_input_edit() { return services_.voice.zimu_input_edit(); }

bool SpokenWindow::delete_text_between_positions() {
  return services_.voice.delete_text_between_positions();
}

bool SpokenWindow::shows_what_was_heard() const { return services_.voice.shows_pane(); }

bool SpokenWindow::asks() const { return dialog_in_front(); }
bool SpokenWindow::asks_name() const { return qobject_cast<QInputDialog*>(dialog_in_front()); }

void SpokenWindow::take_name(const QString& word) {
  const auto* dialog = qobject_cast<QInputDialog*>(dialog_in_front());
  auto* line = dialog ? dialog->findChild<QLineEdit*>() : nullptr;
  if (!line) return;
  const int place = line->hasSelectedText() ? line->selectionStart() : line->cursorPosition();
  const bool is_spelled = services_.voice.session.letter_mode.letter_mode_on();
  const bool is_next_word =
      !is_spelled && ends_like_a_word(line->text().first(place)) && word.front().isLetterOrNumber();
  line->insert(is_next_word ? '_' + word : word);
}

bool SpokenWindow::click_ok_button() {
  return click_button(dialog_in_front(), QDialogButtonBox::AcceptRole, QDialogButtonBox::YesRole);
}

bool SpokenWindow::click_cancel_button() { return leave_window_in_front(true); }
bool SpokenWindow::leave_dialog() { return leave_window_in_front(false); }

// A field of its own lies over the other one, which keeps its text and the steps back.
void SpokenWindow::show_name(QInputDialog* dialog) {
  if (!services_.voice.session.vosk_ready()) return;
  const auto* line = dialog->findChild<QLineEdit*>();
  VoiceLineEdit& field = zimu_input_edit();
  auto* name = new QTextEdit(&field);
  name->setReadOnly(true);
  name->setFocusPolicy(Qt::NoFocus);
  name->setLineWrapMode(QTextEdit::NoWrap);
  name->setGeometry(field.rect());
  const auto follow = [line, name] {
    name->setPlainText(line->text());
    QTextCursor cursor = name->textCursor();
    cursor.setPosition(line->hasSelectedText() ? line->selectionStart() : line->cursorPosition());
    cursor.setPosition(cursor.position() + int(line->selectedText().size()),
                       QTextCursor::KeepAnchor);
    name->setTextCursor(cursor);
  };
  connect(line, &QLineEdit::textChanged, name, follow);
  connect(line, &QLineEdit::selectionChanged, name, follow);
  connect(dialog, &QDialog::finished, name, &QObject::deleteLater);
  follow();
  name->show();
}

QMenu* SpokenWindow::showing_menu() const {
  for (const QAction* title : services_.menu_bar.actions())
    if (title->menu() && title->menu()->isVisible()) return title->menu();
  return nullptr;
}

// As the bar itself opens it, Escape would leave the keyboard there.
bool SpokenWindow::open_menu(int number) {
  const MainMenuBar& bar = services_.menu_bar;
  const QMap<int, QMenu*> menus{
      {97, bar.display_modes_menu}, {98, bar.language_menu}, {99, bar.file_menu}};
  QMenu* menu = menus.value(number);
  if (!menu) return false;
  hide_caidan_sub_items();
  menu->popup(bar.mapToGlobal(bar.actionGeometry(menu->menuAction()).bottomLeft()));
  return true;
}

bool SpokenWindow::menu_has_numbers() const {
  const QMenu* menu = showing_menu();
  return menu && (menu == services_.menu_bar.file_menu || menu == services_.menu_bar.language_menu);
}

// The place of an entry is its number.
bool SpokenWindow::chuli_sub_mingling_in_caidan(int number) {
  QAction* entry = menu_has_numbers() ? showing_menu()->actions().value(number - 1) : nullptr;
  hide_caidan_sub_items();
  if (entry) entry->trigger();
  return entry;
}

bool SpokenWindow::hide_caidan_sub_items() {
  bool has_closed = services_.host.context_menu.delete_context_menu();
  while (auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
    if (!menu->close()) break;
    has_closed = true;
  }
  return has_closed;
}

void SpokenWindow::show_caidan_biaohao(bool shows) {
  services_.menu_bar.switch_caidan_text(shows);
  services_.tab_bar.update_biaoqian_names(shows);
  services_.project_pane.file_canvas_scene.update();
}

bool SpokenWindow::show_tab(int number) {
  const CanvasSubWindow* sub_window =
      services_.registry.get_sub_window_by_tab_index(number - FileTabBar::first_number);
  if (!sub_window) return false;
  hide_caidan_sub_items();
  services_.host.window()->activateWindow();
  services_.registry.show_hidden_canvas(sub_window->canvas_widget());
  return true;
}

bool SpokenWindow::choose_folder_row(int number) {
  return services_.project_pane.file_canvas_scene.choose_by_label(number);
}

bool SpokenWindow::show_folder_menu() {
  return services_.project_pane.file_canvas_scene.show_menu();
}

bool SpokenWindow::scroll_folder_rows(int direction) {
  return services_.project_pane.file_canvas_scene.scroll_numbers(direction);
}

bool SpokenWindow::yunxing_act(int number) {
  hide_caidan_sub_items();
  ProjectRunner& runner = services_.docks.project_runner;
  CanvasWidget* canvas = services_.registry.get_active_canvas_widget();
  SceneSearchBar* bar = canvas && canvas->is_searched() ? &canvas->search_bar() : nullptr;
  switch (number) {
    case 31:
    case 32:
      if (!voice_out_running_program()) runner.run_folder_project();
      return true;
    case 33:
      if (!voice_out_running_program()) runner.select_and_run_other_py_project();
      return true;
    case 34:
      runner.trace.get_trace_paremeter();
      return true;
    case 35:
      bar ? bar->replace_searched_text() : runner.trace.clear_trace_record();
      return true;
    case 36:
      bar ? bar->replace_all_searched_text() : runner.print_trace_record();
      return true;
    case 37:
      services_.docks.debugger.debug_current_file();
      return true;
    case 39:
      return show_or_close_tips();
    default:
      return false;
  }
}

// While the user is at the folders, nothing shows this number.
bool SpokenWindow::show_or_close_tips() {
  if (!services_.host.voice_input().edits_code()) return false;
  if (close_search_window()) return true;
  const CanvasWidget* canvas = services_.registry.get_active_canvas_widget();
  if (canvas) canvas->canvas_scene()->syntax_tips().show_tips_of_syntax();
  return canvas;
}

bool SpokenWindow::voice_out_running_program() { return services_.docks.leave_program(); }
bool SpokenWindow::leave_debugger() { return services_.docks.leave_debugger(); }

bool SpokenWindow::goto_next_folder_search_line(int steps) {
  return services_.search.goto_next_folder_search_line(steps);
}
bool SpokenWindow::search_typed_text() { return services_.search.search_typed_text(); }
bool SpokenWindow::close_search_window() { return services_.search.close_search_window(); }

void SpokenWindow::chat(const QString& text, bool jixu, const ChatAnswer& answer) {
  AiClient& client = services_.ai.client;
  services_.ai.chat.chat(text, jixu, answer);
  if (answer_wait_) return;  // for the earlier question
  answer_wait_ = new AnswerWait(client, services_.host.state.language);
  connect(&client, &AiClient::asking_changed, answer_wait_, &QObject::deleteLater);
  services_.voice.show_below_field(answer_wait_);
}

void SpokenWindow::show_word_list(WordList list) { services_.voice.show_word_list(list); }
