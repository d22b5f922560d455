#include <QFocusEvent>

#include "base/app_state.h"
#include "base/printing.h"
#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"

namespace {

void report_focus(Qt::FocusReason reason) {
  if (app_state().quiet_mode) return;
  switch (reason) {
    case Qt::MouseFocusReason:
      return emit_message("  Focus gained due to a mouse click.");
    case Qt::TabFocusReason:
      return emit_message("  Focus gained due to Tab key.");
    case Qt::OtherFocusReason:
      return emit_message("  Focus gained due to an unspecified reason.");
    case Qt::ActiveWindowFocusReason:
      return emit_message(" Focus gained due to active window event.");
    default:
      return;
  }
}

// Commands for code would go to the file that was in use last.
DictationTarget::Type dictation_type(const CanvasScene& scene) {
  return scene.kind() == CanvasKind::Code ? DictationTarget::Code : DictationTarget::Text;
}

}  // namespace

void CanvasCodeLineItem::focusInEvent(QFocusEvent* event) {
  setTextInteractionFlags(Qt::TextEditorInteraction);
  report_focus(event->reason());
  CanvasScene& scene = *canvas_scene();
  scene.focus_in_text_item(*this);
  scene.main_window().dictate_into(*this, dictation_type(scene));
  record_views_pos();
  QGraphicsTextItem::focusInEvent(event);
}

void CanvasCodeLineItem::focusOutEvent(QFocusEvent* event) {
  QGraphicsTextItem::focusOutEvent(event);
  CanvasScene* scene = canvas_scene();
  if (!scene) return;
  // A menu or another window has the keyboard for a while. The line stays in edit, but what was
  // typed is recorded and on its way to the file.
  if (event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason) {
    scene->set_now_cursor_info(this, textCursor().position());
    return scene->record_typing();
  }
  scene->lose_focus(*this);
}

void CanvasCodeLineItem::enter_in_edit(const QTextCursor& cursor, int index,
                                       const QString& insert_key) {
  CanvasScene* scene = canvas_scene();
  if (!scene) return;
  scene->main_window().dictate_into(*this, dictation_type(*scene));
  setTextInteractionFlags(Qt::TextEditorInteraction);
  if (cursor.isNull())
    put_cursor_at_index(index);
  else
    setTextCursor(cursor);
  setFocus(Qt::MouseFocusReason);
  if (!insert_key.isEmpty()) insert_text(insert_key);
  scene->begin_edit(*this);
}

void CanvasCodeLineItem::clear_selection() {
  QTextCursor cursor = textCursor();
  cursor.clearSelection();
  setTextCursor(cursor);
}

QTextCursor CanvasCodeLineItem::clear_cursor() {
  clear_selection();
  setTextInteractionFlags(Qt::NoTextInteraction);
  return textCursor();
}

void CanvasCodeLineItem::focusout_moni() {
  QFocusEvent event(QEvent::FocusOut);
  focusOutEvent(&event);
}
