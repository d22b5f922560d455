#include "canvas/canvas_data_window.h"

#include <QTextEdit>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"

CanvasJsonWindow::CanvasJsonWindow(CanvasWidget* parent)
    : CanvasWindow(parent, new QTextEdit),
      canvas_widget_(parent),
      edit_(static_cast<QTextEdit*>(centralWidget())) {}

// A file's text can look like markup.
void CanvasJsonWindow::setText(const QString& value) { edit_->setPlainText(value); }

void CanvasJsonWindow::recover_canvas_items_from_undo(const UndoState& state) {
  put_back(canvas_widget_->canvas_scene()->document(), state.add_items);
}

void CanvasJsonWindow::del_canvas_items_from_undo(const UndoState& state) {
  take_out(canvas_widget_->canvas_scene()->document(), state.del_items);
}

void CanvasJsonWindow::set_indent_and_x_for_lines(const UndoState& state) {
  set_contents(canvas_widget_->canvas_scene()->document(), state.replace_content_of_lines);
}
