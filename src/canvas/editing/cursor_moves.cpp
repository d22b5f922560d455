#include "canvas/editing/cursor_moves.h"

#include <QKeyEvent>

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/scene_view.h"

namespace {

// How many blanks are seen in front of a line.
int shown_indent(const CodeLine& line) {
  const auto column = std::dynamic_pointer_cast<LineColumn>(line.upitem());
  return column ? std::max(line.indent() - column->edge, 0) : 0;
}

}  // namespace

void CursorMoves::follow_key(int key) {
  constexpr int keeping[] = {Qt::Key_Up,    Qt::Key_Down,    Qt::Key_PageUp, Qt::Key_PageDown,
                             Qt::Key_Shift, Qt::Key_Control, Qt::Key_Meta,   Qt::Key_Alt};
  if (std::ranges::find(keeping, key) == std::end(keeping)) forget_column();
}

bool CursorMoves::leave_item(const std::optional<Cursor>& from) {
  const int key = std::exchange(to_edit_left_or_right_up_down_, 0);
  if (!from || !key) return false;
  move_on(*from, key);
  return true;
}

bool CursorMoves::move_far(const QKeyEvent& event) {
  const std::optional<Cursor> cursor = scene_.edit().text_cursor();
  const QList<LinePtr>& lines = scene_.document().item_line_list_as_codelineno();
  if (event.matches(QKeySequence::MoveToStartOfDocument)) {
    scene_.edit().enter({lines.value(0), 0});
  } else if (event.matches(QKeySequence::MoveToEndOfDocument)) {
    scene_.edit().enter({lines.value(lines.size() - 1), -1});
  } else if (!cursor) {  // who works without a mouse begins at the current line
    if (event.key() != Qt::Key_Up && event.key() != Qt::Key_Down) return false;
    const LinePtr line = scene_.posline ? present_line(scene_.posline) : nullptr;
    scene_.edit().enter({can_be_edited(line) ? line : lines.value(0), 0});
  } else if (event.key() == Qt::Key_PageUp || event.key() == Qt::Key_PageDown) {
    move_by_page(*cursor, event.key() == Qt::Key_PageUp ? -1 : 1);
  } else {
    return false;
  }
  return true;
}

void CursorMoves::move_on(const Cursor& from, int key) {
  const CanvasCodeLineItem& item = *scene_.item_in_edit();
  const bool is_back = key == Qt::Key_Left || key == Qt::Key_Up;
  const bool is_across = key == Qt::Key_Left || key == Qt::Key_Right;
  const QList<CanvasItem*> items = scene_.items_of(from.line);
  const qsizetype beside = items.indexOf(&item) + (is_back ? -1 : 1);
  if (is_across && beside >= 0 && beside < items.size()) {  // a picture
    const int length = int(items[beside]->toPlainText().size());
    return scene_.edit().enter({from.line, from.index + (is_back ? -length : length)});
  }
  LinePtr start = from.line;
  if (start->house()) {  // what was typed may have ended the function, whose lines are below it now
    scene_.edit().leave(start);
    start = present_line(start);
  }
  const LinePtr line = start ? neighbour_on_canvas(*start, is_back ? -1 : 1) : nullptr;
  if (!can_be_edited(line)) return scene_.edit().enter({start, from.index});
  is_across ? scene_.edit().enter({line, is_back ? -1 : 0})
            : move_to_row({start, from.index}, line);
}

void CursorMoves::move_to_row(const Cursor& from, const LinePtr& line) {
  const int column = column_.value_or(from.index + shown_indent(*from.line));
  scene_.edit().enter({line, std::max(column - shown_indent(*line), 0)});
  column_ = column;
}

void CursorMoves::move_by_page(const Cursor& from, int direction) {
  const double height = scene_.view_in_use().visible_scene_rect().height();
  LinePtr line = from.line;
  for (double passed = line->h; passed < height; passed += line->h) {
    const LinePtr next = neighbour_on_canvas(*line, direction);
    if (!can_be_edited(next)) break;
    line = next;
  }
  move_to_row(from, line);
}
