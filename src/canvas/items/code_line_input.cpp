#include <QAbstractTextDocumentLayout>
#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QTextDocument>
#include <QTimer>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/items/code_line_item.h"

namespace {

bool is_identifier_key(int key) {
  return (key >= Qt::Key_A && key <= Qt::Key_Z) || (key >= Qt::Key_0 && key <= Qt::Key_9) ||
         key == Qt::Key_Period || key == Qt::Key_Underscore;
}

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
  if (scene.folder_canvas_scene) return;
  get_textCursor_position_xy();
  QTimer::singleShot(0, this, &CanvasCodeLineItem::send_message_to_super_from_item);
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

void CanvasCodeLineItem::send_message_to_super_from_item() {
  CanvasScene* scene = canvas_scene();
  const LinePtr line = scene ? scene->upitem(*this) : nullptr;
  if (!line || !scene->main_window().word_helpers().wants_completion_requests()) return;
  const CanvasDocument& document = scene->document();
  const int index = get_pos_of_self(line).second + textCursor().position();
  QString before;
  QString after;
  for (const LinePtr& other : document.item_line_list_as_codelineno()) {
    QString& part =
        other->codelineno_with_comment() < line->codelineno_with_comment() ? before : after;
    part += other->source() + '\n';
  }
  const int cursor = int(before.size() + line->white_space().size()) + index;
  const QString text = before + after;
  // Blanks at the end say nothing, but the cursor may stand behind them.
  const auto is_space = [](QChar c) { return c.isSpace(); };
  const auto end = std::find_if_not(text.rbegin(), text.rend(), is_space).base() - text.begin();
  scene->main_window().word_helpers().send_message_to_super(
      {this, textCursor().position(), text.first(cursor).toUtf8().size(), scene->pyfile_path,
       text.first(std::max<qsizetype>(end, cursor))});
}

void CanvasCodeLineItem::inputMethodEvent(QInputMethodEvent* event) {
  // The toolkit also asks the item that had the focus last.
  const CanvasScene* scene = canvas_scene();
  if (scene && scene->item_in_edit() != this) return event->ignore();
  clear_scene_searched_item_lines_at_press();
  QInputMethodEvent one_line(event->preeditString(), event->attributes());
  one_line.setCommitString(with_line_ends_as_blanks(event->commitString()),
                           event->replacementStart(), event->replacementLength());
  QGraphicsTextItem::inputMethodEvent(&one_line);
  event->setAccepted(one_line.isAccepted());
  when_text_changed();
  show_completions();
}

void CanvasCodeLineItem::keyPressEvent(QKeyEvent* event) {
  CanvasScene& scene = *canvas_scene();
  scene.show_completions_flag = 1;
  if (!scene.posline) return;
  if (scene.main_window().state.use_small_keyboard_flag) {
    if (event->key() == Qt::Key_Meta) return;
    if (event->key() == Qt::Key_7) {
      QKeyEvent backspace(event->type(), Qt::Key_Backspace, event->modifiers(), " ");
      return handle_typed_key(&backspace);
    }
  }
  handle_typed_key(event);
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

void CanvasCodeLineItem::edit_by_key(QKeyEvent* event) {
  CanvasScene& scene = *canvas_scene();
  const bool is_backspace = event->key() == Qt::Key_Backspace;
  clear_scene_searched_item_lines_at_press();
  if (event->key() == Qt::Key_Enter || event->key() == Qt::Key_Return) {
    if (event->modifiers() & Qt::ShiftModifier) return;
    textCursor().removeSelectedText();
    when_text_changed();
    return scene.split_line(in_edit(scene, *this));
  }
  if (is_backspace && textCursor().atStart() && !textCursor().hasSelection())
    return scene.remove_left_of(*this);
  const int revision = document()->revision();
  QGraphicsTextItem::keyPressEvent(event);
  if (document()->revision() != revision) when_text_changed();
  if (is_identifier_key(event->key()) && !scene.folder_canvas_scene) {
    scene.show_completions_flag = 0;
    return;
  }
  CanvasCodeLineItem& item = in_edit(scene, *this);
  const LinePtr line = scene.upitem(item);
  const bool is_empty_line = line && line->text_find().isEmpty();
  item.show_completions(!is_backspace ? 1 : is_empty_line ? 2 : 0);
}
