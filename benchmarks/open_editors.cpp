#include "open_editors.h"

#include <QKeyEvent>
#include <QTemporaryDir>
#include <QTextBlock>

#include "base/files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/editing/edit_state.h"
#include "paint_watch.h"
#include "quiet_host.h"

namespace {

void show_painted(QWidget& widget, QWidget& viewport) {
  widget.resize(1200, 800);
  PaintWatch watch(&viewport);
  widget.show();
  watch.wait();
}

}  // namespace

std::unique_ptr<CanvasWidget> open_canvas(const QString& text, const QString& path,
                                          WordHelpers* words, SuggestionSource* agent) {
  auto& host = *new QuietHost(nullptr, words, agent);  // never deleted: some canvases stay
  static const QTemporaryDir resources;
  host.state.up_res_path = resources.path();
  if (!path.isEmpty() && !write_file(path, text.toUtf8())) std::abort();
  auto canvas = std::make_unique<CanvasWidget>(host);
  canvas->widget_file_path = canvas->canvas_scene()->pyfile_path = path;
  canvas->canvas_scene()->create_canvas_scene_content_from_py(text);
  canvas->canvas_scene()->draw_whole_grid = true;
  show_painted(*canvas, *canvas->canvas_view()->viewport());
  return canvas;
}

std::unique_ptr<QPlainTextEdit> open_text_edit(const QString& text) {
  auto edit = std::make_unique<QPlainTextEdit>();
  edit->setFont(code_font());
  edit->setLineWrapMode(QPlainTextEdit::NoWrap);
  edit->setPlainText(text);
  show_painted(*edit, *edit->viewport());
  return edit;
}

TypedEditor::TypedEditor(CanvasWidget& canvas, int line_number)
    : widget(*canvas.canvas_view()), viewport(*canvas.canvas_view()->viewport()) {
  take_focus();
  CanvasScene& scene = *canvas.canvas_scene();
  scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(line_number), -1});
}

TypedEditor::TypedEditor(QPlainTextEdit& edit, int line_number)
    : widget(edit), viewport(*edit.viewport()) {
  take_focus();
  QTextCursor cursor(edit.document()->findBlockByNumber(line_number - 1));
  cursor.movePosition(QTextCursor::EndOfBlock);
  edit.setTextCursor(cursor);
}

void TypedEditor::take_focus() {
  widget.activateWindow();
  widget.setFocus();
  QCoreApplication::processEvents();
}

void TypedEditor::press(int key, Qt::KeyboardModifiers modifiers) {
  QString text;
  if (key == Qt::Key_Return) text = '\r';
  if (key < Qt::Key_Escape && !modifiers) text = QChar(key).toLower();
  QKeyEvent press(QEvent::KeyPress, key, modifiers, text);
  QCoreApplication::sendEvent(&widget, &press);
}

void TypedEditor::press_and_wait(int key, Qt::KeyboardModifiers modifiers) {
  PaintWatch watch(&viewport);
  press(key, modifiers);
  watch.wait();
}
