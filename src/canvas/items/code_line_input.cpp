#include <QAbstractTextDocumentLayout>
#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QTextDocument>
#include <QTimer>

#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/long_line_layout.h"

namespace {

// A line that lost all that was typed into an empty house has given way to a new one.
CanvasCodeLineItem& in_edit(const CanvasScene& scene, CanvasCodeLineItem& typed) {
  CanvasCodeLineItem* item = scene.item_in_edit();
  return item ? *item : typed;
}

}  // namespace

void CanvasCodeLineItem::mousePressEvent(QGraphicsSceneMouseEvent* event) {
  CanvasScene& scene = *canvas_scene();
  const bool is_file_name = !(flags() & ItemIsFocusable);
  if (is_file_name || event->modifiers() & (Qt::ControlModifier | Qt::MetaModifier))
    return event->ignore();
  if (event->button() == Qt::LeftButton) QGraphicsTextItem::mousePressEvent(event);
  event->accept();  // or what lies under the item would get the press as well
  if (event->modifiers() & Qt::ShiftModifier) {
    if (event->button() == Qt::LeftButton) scene.leave_edit();
    return;
  }
  const bool is_selected = textCursor().hasSelection();
  if (event->button() != Qt::LeftButton && is_selected) return;  // a menu may want the selection
  const int place =
      document()->documentLayout()->hitTest(mapFromScene(event->scenePos()), Qt::FuzzyHit);
  QTextCursor cursor(document());
  cursor.setPosition(place);
  if (event->button() != Qt::LeftButton) return setTextCursor(cursor);
  enter_in_edit(cursor, place);
  if (scene.kind() == CanvasKind::AiArea) return;
  QTimer::singleShot(0, this, [this] {
    if (CanvasScene* now = canvas_scene()) now->send_message_to_super_from_item(*this);
  });
}

// The scene marks text across lines.
void CanvasCodeLineItem::mouseMoveEvent(QGraphicsSceneMouseEvent*) {}

// The toolkit would paste what was marked elsewhere when the middle button is let go.
void CanvasCodeLineItem::mouseReleaseEvent(QGraphicsSceneMouseEvent* event) {
  if (event->button() == Qt::LeftButton) QGraphicsTextItem::mouseReleaseEvent(event);
}

void CanvasCodeLineItem::sim_mousepressevent() {
  setTextInteractionFlags(Qt::TextEditorInteraction);
  put_cursor_at_index(0);
  setFocus(Qt::MouseFocusReason);
}

void CanvasCodeLineItem::inputMethodEvent(QInputMethodEvent* event) {
  // The toolkit also asks the item that had the focus last.
  CanvasScene* scene = canvas_scene();
  if (scene && scene->item_in_edit() != this) return event->ignore();
  clear_scene_searched_item_lines_at_press();
  QInputMethodEvent one_line(event->preeditString(), event->attributes());
  one_line.setCommitString(with_line_ends_as_blanks(event->commitString()),
                           event->replacementStart(), event->replacementLength());
  QGraphicsTextItem::inputMethodEvent(&one_line);
  event->setAccepted(one_line.isAccepted());
  when_text_changed();
  ensureVisible(inputMethodQuery(Qt::ImCursorRectangle).toRectF(), 0, 0);  // as after a typed key
  if (scene) scene->text_came_in(*this);
}

void CanvasCodeLineItem::keyPressEvent(QKeyEvent* event) {
  CanvasScene& scene = *canvas_scene();
  if (!scene.posline) return;
  if (scene.main_window().state.use_small_keyboard_flag) {
    if (event->key() == Qt::Key_Meta) return;
    if (event->key() == Qt::Key_7) {
      // To the toolkit a Backspace of the keypad is none.
      QKeyEvent backspace(event->type(), Qt::Key_Backspace,
                          event->modifiers() & ~Qt::KeypadModifier);
      return handle_typed_key(&backspace);
    }
  }
  handle_typed_key(event);
}

void CanvasCodeLineItem::new_line() {
  QKeyEvent key(QEvent::KeyPress, Qt::Key_Return, {});
  keyPressEvent(&key);
}

void CanvasCodeLineItem::handle_typed_key(QKeyEvent* event) {
  leads_out_of_item(*event) ? canvas_scene()->lead_out(event->key()) : edit_by_key(event);
}

bool CanvasCodeLineItem::leads_out_of_item(const QKeyEvent& event) const {
  const QTextCursor cursor = textCursor();
  const bool is_marking = cursor.hasSelection() || event.modifiers() & Qt::ShiftModifier;
  switch (event.key()) {
    case Qt::Key_Left:
      return !is_marking && cursor.atStart();
    case Qt::Key_Right:
      return !is_marking && cursor.atEnd();
    case Qt::Key_Up:
    case Qt::Key_Down:
      return true;
    default:
      return false;
  }
}

// The toolkit would look through all of the text for where its letters begin.
bool CanvasCodeLineItem::moves_in_long_line(const QKeyEvent& event) {
  const bool is_left = event.matches(QKeySequence::MoveToPreviousChar);
  if (!LongLineLayout::of(*this) || (!is_left && !event.matches(QKeySequence::MoveToNextChar)))
    return false;
  const QTextCursor cursor = textCursor();
  int index = is_left ? cursor.selectionStart() : cursor.selectionEnd();
  if (!cursor.hasSelection() && is_left) {
    index = letter_start(index - 1);
  } else if (!cursor.hasSelection()) {
    for (++index; letter_start(index) != index;) ++index;
  }
  put_cursor_at_index(index);
  return true;
}

void CanvasCodeLineItem::edit_by_key(QKeyEvent* event) {
  CanvasScene& scene = *canvas_scene();
  const bool is_backspace = event->key() == Qt::Key_Backspace;
  clear_scene_searched_item_lines_at_press();
  if (event->key() == Qt::Key_Enter || event->key() == Qt::Key_Return) {
    if (textCursor().hasSelection()) {
      textCursor().removeSelectedText();
      when_text_changed();
    }
    return scene.split_line(in_edit(scene, *this));
  }
  if (is_backspace && textCursor().atStart() && !textCursor().hasSelection())
    return scene.remove_left_of(*this);
  const int revision = document()->revision();
  if (!moves_in_long_line(*event)) QGraphicsTextItem::keyPressEvent(event);
  if (document()->revision() != revision) when_text_changed();
  scene.key_typed(in_edit(scene, *this), *event);
}
