#include "canvas/canvas_widget.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QMessageBox>
#include <QShortcut>
#include <QSpinBox>
#include <QVBoxLayout>

#include "base/background.h"
#include "base/files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_command.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/windows/canvas_data_window.h"
#include "canvas/windows/canvas_image_window.h"
#include "canvas/windows/canvas_menu.h"
#include "canvas/windows/canvas_program_window.h"

CanvasWidget::CanvasWidget(CanvasHost& main_window, CanvasKind kind)
    : undo_action_menu(
          new QAction(ui_text("Undo 21", "撤销 21").in(main_window.state.language), this)),
      redo_action_menu(
          new QAction(ui_text("Redo 22", "重做 22").in(main_window.state.language), this)),
      host_(main_window),
      menu_(new CanvasMenu(*this)) {
  canvas_view_ = new CanvasView(host_, this);
  canvas_view_->setFocusPolicy(Qt::ClickFocus);  // whoever comes with Tab would indent the line
  canvas_scene_ = new CanvasScene(this, canvas_view_, kind);
  auto* layout = new QVBoxLayout(this);
  const int beside = kind == CanvasKind::AiArea ? 0 : 10;  // its text has room around it
  layout->setContentsMargins(beside, 0, beside, 0);
  layout->addWidget(canvas_view_);

  const auto add = [this](QAction* action, const char* keys, auto changed, auto step) {
    action->setShortcut(QKeySequence(keys));
    action->setShortcutContext(Qt::WidgetWithChildrenShortcut);  // other canvases have the same
    action->setEnabled(false);
    addAction(action);
    connect(&undo_stack, changed, action, &QAction::setEnabled);
    connect(action, &QAction::triggered, this, [this, step] { (canvas_scene_->undo().*step)(); });
  };
  add(undo_action_menu, "Ctrl+Z", &QUndoStack::canUndoChanged, &SceneUndo::undo);
  add(redo_action_menu, "Ctrl+Shift+Z", &QUndoStack::canRedoChanged, &SceneUndo::redo);

  if (kind != CanvasKind::Code) return;
  add_shortcut("Ctrl+T", &CanvasWidget::add_new_code_to_canvas);
  add_shortcut("Ctrl+I", &CanvasWidget::show_image_source_window);
  add_shortcut("Ctrl+G", &CanvasWidget::replace_pictures);
}

// The line in edit records what was typed when it loses the focus, for which the undo stack has to
// be there still.
CanvasWidget::~CanvasWidget() {
  undo_stack.clear();  // a step that could come back would keep unused blanks in the file
  canvas_scene_->edit().leave();
  delete canvas_view_;
}

void CanvasWidget::add_shortcut(const char* keys, void (CanvasWidget::*operation)()) {
  auto* shortcut = new QShortcut(QKeySequence(keys), this);
  shortcut->setContext(Qt::WidgetWithChildrenShortcut);
  connect(shortcut, &QShortcut::activated, this, operation);
}

void CanvasWidget::replace_pictures() { canvas_scene_->pictures().All_instead_line_use_pic_item(); }

SceneSearchBar& CanvasWidget::search_bar() {
  if (!search_bar_) {
    search_bar_ = new SceneSearchBar(*this);
    static_cast<QVBoxLayout*>(layout())->insertWidget(0, search_bar_);
  }
  return *search_bar_;
}

bool CanvasWidget::is_searched() const { return search_bar_ && !search_bar_->isHidden(); }

void CanvasWidget::hide_search_line() {
  if (search_bar_) search_bar_->hide_search_line();
}

void CanvasWidget::show_in_main_window() {
  if (isAncestorOf(QApplication::focusWidget())) return;
  host_.show_hidden_canvas(this);
  canvas_scene_->canvas_view = canvas_view_;  // the focus comes later
  activateWindow();
}

CanvasJsonWindow* CanvasWidget::json_window() {
  if (!json_window_) json_window_ = new CanvasJsonWindow(this);
  return json_window_;
}

void CanvasWidget::show_json_window_content() {
  if (current_json_save_path.isEmpty()) return;
  in_background(
      this, [path = current_json_save_path] { return read_text(path); },
      [this](const Result<QString>& text) {
        if (text) json_window()->setText(*text);
      });
}

CanvasProgramWindow* CanvasWidget::program_window() {
  if (!program_window_) program_window_ = new CanvasProgramWindow(this);
  return program_window_;
}

void CanvasWidget::show_program_window_content() {
  if (widget_file_path.isEmpty()) return;
  canvas_scene_->undo().record_typing();
  const auto show = [this](const QString& text) {
    program_window()->setText(text);
    program_window()->setWindowTitle(widget_file_path);
  };
  if (canvas_scene_->saving().waif_for_save_done())  // the file is about to hold it
    return show(canvas_scene_->document().text());
  const auto read = [path = widget_file_path]() -> std::optional<Result<QString>> {
    if (!QFileInfo::exists(path)) return std::nullopt;
    return PyFileStore(path, {}).read();
  };
  in_background(this, read, [this, show](const std::optional<Result<QString>>& text) {
    if (text && !*text) return host_.message_box(text->error());
    if (!text)
      canvas_scene_->saving().canvas_scene_to_py_complete(false);  // somebody has deleted it
    show(text ? **text : canvas_scene_->document().text());
  });
}

void CanvasWidget::add_new_code_to_canvas() {
  program_window()->show();
  program_window()->activateWindow();
  show_program_window_content();
}

CanvasImageWindow* CanvasWidget::image_window() {
  if (!image_window_) image_window_ = new CanvasImageWindow(this);
  return image_window_;
}

void CanvasWidget::show_image_source_window() {
  image_window()->show_pictures();
  image_window()->show();
}

void CanvasWidget::resize_canvas() {
  auto* dialog = new QDialog(this);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  const Language language = host_.state.language;
  dialog->setWindowTitle(ui_text("Resize Canvas", "调整画布大小").in(language));
  auto* form = new QFormLayout(dialog);
  const auto add_row = [form](const QString& label, double value) {
    auto* box = new QSpinBox;
    box->setRange(1, 10000);
    box->setValue(int(value));
    form->addRow(label, box);
    return box;
  };
  const QRectF rect = canvas_scene_->sceneRect();
  const QSpinBox* width = add_row(ui_text("Width:", "宽度：").in(language), rect.width());
  const QSpinBox* height = add_row(ui_text("Height:", "高度：").in(language), rect.height());
  auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  form->addWidget(buttons);
  connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  connect(dialog, &QDialog::accepted, this, [this, width, height] {
    const QSize old_size = canvas_scene_->sceneRect().size().toSize();
    undo_stack.push(
        new CanvasResizeCommand(canvas_scene_, old_size, {width->value(), height->value()}));
    canvas_scene_->update();
  });
  dialog->open();
}

// What the canvas has left over. Elsewhere in the window the keys mean the file on display.
void CanvasWidget::keyPressEvent(QKeyEvent* event) {
  if (event->matches(QKeySequence::Find))
    search_bar().open_singal_scene_text_search();
  else if (event->key() == Qt::Key_Escape && is_searched())
    hide_search_line();
  else if (event->matches(QKeySequence::Save))
    canvas_scene_->saving().save();  // from the search bar
  else
    QWidget::keyPressEvent(event);
}

void CanvasWidget::closeEvent(QCloseEvent* event) {
  const bool may_close = is_given_up_ || canvas_scene_->saving().save_before_closing();
  event->setAccepted(may_close);
  const auto leave = [this] { (sub_window ? sub_window.data() : this)->close(); };
  if (!may_close)
    return ask_before_leaving(
        ui_text("This canvas hasn't been saved. Do you want to save before leave?",
                "此画布尚未保存。关闭前要保存吗？"),
        leave);
  canvas_scene_->breakpoints().clear_all_breakpoints();  // or a program would stop there for ever
}

void CanvasWidget::ask_before_leaving(const UiText& question, const std::function<void()>& leave) {
  const Language language = host_.state.language;
  auto* box = new QMessageBox(QMessageBox::Question, ui_text("Tip", "提示").in(language),
                              question.in(language),
                              QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, this);
  box->setAttribute(Qt::WA_DeleteOnClose);
  connect(box, &QMessageBox::finished, this, [this, leave](int answer) {
    // It can also be 0, when the box was closed.
    if (answer != QMessageBox::Yes && answer != QMessageBox::No) return;
    is_given_up_ = answer == QMessageBox::No;
    if (is_given_up_ || canvas_scene_->saving().canvas_scene_to_py_complete()) leave();
  });
  box->open();
}
