#include <QTextBlock>
#include <QTextBoundaryFinder>
#include <QTextDocument>
#include <QTextLayout>
#include <cmath>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/long_line_layout.h"
#include "canvas/scene_view.h"

int CanvasCodeLineItem::get_char_position(double index) const {
  const int size = real_text().size();
  return int(x_with_offset() + (size ? index / size * w() : 0));
}

int CanvasCodeLineItem::get_index_from_position(double scene_x) const {
  const int width = w();
  return width ? int(std::nearbyint((scene_x - x_with_offset()) / width * real_text().size())) : 0;
}

double CanvasCodeLineItem::get_character_pos_x_left(int index) const {
  if (index >= toPlainText().size()) return w();
  index = std::max(index, 0);
  if (const LongLineLayout* layout = LongLineLayout::of(*this)) return layout->places().x_of(index);
  const QTextLine line = document()->firstBlock().layout()->lineForTextPosition(index);
  return line.isValid() ? line.cursorToX(index) : get_char_position(index) - x_with_offset();
}

int CanvasCodeLineItem::letter_start(int index) const {
  constexpr int longest_letter = 50;  // of an emoji with all its signs
  const QString text = real_text();
  const int first = std::max(index - longest_letter, 0);
  QTextBoundaryFinder letters(
      QTextBoundaryFinder::Grapheme,
      text.sliced(first, std::min(2 * longest_letter, int(text.size()) - first)));
  letters.setPosition(index - first);
  return letters.isAtBoundary() ? index : first + int(letters.toPreviousBoundary());
}

double CanvasCodeLineItem::get_cursor_pos_x(int cursorindex) const {
  return x_with_offset() +
         get_character_pos_x_left(cursorindex == -1 ? textCursor().position() : cursorindex);
}

void CanvasCodeLineItem::set_cursor_position(std::optional<int> position, bool end) {
  const int size = real_text().size();
  if (position) {
    put_cursor_at_index(std::clamp(*position, 0, size));
  } else if (end) {
    put_cursor_at_index(size);
  }
}

void CanvasCodeLineItem::move_cursor_left() {
  QTextCursor cursor = textCursor();
  if (cursor.movePosition(QTextCursor::Left)) setTextCursor(cursor);
}

void CanvasCodeLineItem::move_cursor_right() {
  QTextCursor cursor = textCursor();
  if (cursor.movePosition(QTextCursor::Right)) setTextCursor(cursor);
}

void CanvasCodeLineItem::moveCursorLeftSkippingSpaces() {
  const QString text = real_text();
  int index = textCursor().position();
  while (index > 0 && is_python_space(text[index - 1])) --index;
  put_cursor_at_index(index);
}

std::pair<QTextCursor, int> CanvasCodeLineItem::put_cursor_at_index(int index) {
  if (index == -1) index = real_text().size();
  QTextCursor cursor = textCursor();
  cursor.setPosition(index);
  setTextCursor(cursor);
  return {cursor, index};
}

bool CanvasCodeLineItem::cursor_at_end() const {
  CanvasScene* scene = canvas_scene();
  const LinePtr line = scene ? scene->upitem(*this) : nullptr;
  return line && scene->items_of(line).last() == this && textCursor().atEnd();
}

std::pair<QString, int> CanvasCodeLineItem::get_line_text_and_cursor_pos() const {
  if (replaces_marked_lines()) return canvas_scene()->start_of_marked_text();
  return {real_text(), textCursor().selectionStart()};
}

std::pair<QString, int> CanvasCodeLineItem::get_code_and_cursor_row_and_col(
    const QTextCursor& cursor) const {
  const auto [text, start] = get_pos_of_self();
  return {text, start + cursor.positionInBlock()};
}

QRect CanvasCodeLineItem::cursor_rect_on_screen() const {
  const CanvasScene& scene = *canvas_scene();
  const double x = get_cursor_pos_x();
  return {scene.scene_point_to_screen_point(x, bottom() - h()),
          scene.scene_point_to_screen_point(x, bottom())};
}

QWidget* CanvasCodeLineItem::shown_in() const { return canvas_scene()->view_in_use().viewport(); }
