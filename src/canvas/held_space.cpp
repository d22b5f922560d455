#include "canvas/held_space.h"

#include <QKeyEvent>
#include <QUndoStack>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"

// A key that is held down is released and pressed again and again. On a busy machine the toolkit
// takes that for the user's doing, but both come at the same time.
bool HeldSpace::press(CanvasScene* scene, const QKeyEvent& event) {
  const bool is_space = event.key() == Qt::Key_Space;
  if (is_space && (event.isAutoRepeat() || released_at_ == event.timestamp())) {
    released_at_.reset();
    return !moves_canvas_;
  }
  *this = {};
  if (is_space && scene) remember(*scene);
  return true;
}

void HeldSpace::release(const QKeyEvent& event) { released_at_ = event.timestamp(); }

void HeldSpace::remember(CanvasScene& scene) {
  item_ = scene.item_in_edit();
  if (!item_) return;
  text_ = item_->toPlainText();
  anchor_ = item_->textCursor().anchor();
  position_ = item_->textCursor().position();
  replaces_lines_ = scene.inhighlight();
  if (replaces_lines_) scene.record_typing();
  steps_ = scene.canvas_widget()->undo_stack.index();
}

void HeldSpace::take_back(CanvasScene& scene) {
  if (released_at_ || std::exchange(moves_canvas_, true) || !steps_) return;
  const QUndoStack& steps = scene.canvas_widget()->undo_stack;
  if (steps.index() > *steps_ + replaces_lines_) return;  // a spoken word has come in since
  if (replaces_lines_) {
    while (steps.index() > *steps_) scene.undo().undo();
  } else if (item_ && item_ == scene.item_in_edit() && item_->toPlainText() != text_) {
    item_->setPlainText(text_);
    QTextCursor cursor = item_->textCursor();
    cursor.setPosition(anchor_);
    cursor.setPosition(position_, QTextCursor::KeepAnchor);
    item_->setTextCursor(cursor);
    item_->when_text_changed();
  }
}
