#include "canvas/search/dictation_line_edit.h"

#include "base/text_difference.h"

// The toolkit makes several steps of an edit that moves the cursor, and one of all that is typed
// while the cursor does not move. So the edit is made again, in one piece.
void DictationLineEdit::edit_by_voice(const std::function<void()>& edit) {
  const QString old_text = text();
  end_step();
  QSignalBlocker quiet(this);
  edit();
  const QString new_text = text();
  const int cursor = cursorPosition();
  while (text() != old_text && isUndoAvailable()) undo();
  quiet.unblock();
  if (new_text != old_text) {
    const auto [start, old_end, new_end] = difference_of(old_text, new_text);
    setSelection(int(start), int(old_end - start));
    insert(new_text.sliced(start, new_end - start));
  }
  setCursorPosition(cursor);
  end_step();
}

// What is typed next can be undone by itself. Text that replaces a selection always can.
void DictationLineEdit::end_step() {
  if (hasSelectedText()) return;
  const QSignalBlocker quiet(this);
  const int cursor = cursorPosition();
  setCursorPosition(cursor > 0 ? cursor - 1 : 1);
  setCursorPosition(cursor);
}

void DictationLineEdit::delete_cursor_left(int num) {
  deselect();
  cursorBackward(true, num);
  insert({});
}

// setText() would forget what can be undone, and report the change with the cursor at the end.
void DictationLineEdit::replace_characters(int start, int length, const QString& new_text) {
  const int cursor = cursorPosition();
  const int behind = int(text().size()) - cursor;
  setSelection(start, length);
  insert(new_text);
  setCursorPosition(cursor < start ? cursor : int(text().size()) - behind);
}

QRect DictationLineEdit::cursor_rect_on_screen() const {
  const QRect cursor = cursorRect();
  return {mapToGlobal(cursor.topLeft()), cursor.size()};
}

std::pair<QString, int> DictationLineEdit::get_line_text_and_cursor_pos() const {
  return {text(), hasSelectedText() ? selectionStart() : cursorPosition()};
}

void DictationLineEdit::set_cursor_position(std::optional<int> position, bool to_end) {
  if (position || to_end) setCursorPosition(position.value_or(int(text().size())));
}

void DictationLineEdit::handle_key(QKeyEvent* key_event) { event(key_event); }
