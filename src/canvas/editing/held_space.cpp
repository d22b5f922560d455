#include "canvas/editing/held_space.h"

#include <QUndoStack>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"

void HeldSpace::press(CanvasScene& scene) {
  *this = {};
  item_ = scene.item_in_edit();
  if (!item_) return;
  text_ = item_->toPlainText(false);
  anchor_ = item_->textCursor().anchor();
  position_ = item_->textCursor().position();
  if (!scene.inhighlight()) return;
  scene.record_typing();
  steps_ = scene.canvas_widget()->undo_stack.index();
}

void HeldSpace::take_back(CanvasScene& scene) {
  if (std::exchange(moves_canvas_, true)) return;
  if (steps_) {
    while (scene.canvas_widget()->undo_stack.index() > *steps_) scene.undo().undo();
  } else if (item_ && item_ == scene.item_in_edit() && item_->toPlainText(false) != text_) {
    item_->setPlainText(text_);
    QTextCursor cursor = item_->textCursor();
    cursor.setPosition(anchor_);
    cursor.setPosition(position_, QTextCursor::KeepAnchor);
    item_->setTextCursor(cursor);
    item_->when_text_changed();
  }
}
