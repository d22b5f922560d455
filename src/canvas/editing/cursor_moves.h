#pragma once

#include <optional>

#include "canvas/editing/line_cursor.h"

class CanvasScene;
class QKeyEvent;

// Where keys lead the text cursor beyond the item in which it stands.
class CursorMoves {
 public:
  using Cursor = LineCursor;

  explicit CursorMoves(CanvasScene& scene) : scene_(scene) {}

  // An arrow key leads out of its item. The cursor follows once the toolkit is done.
  void lead_out(int key) { to_edit_left_or_right_up_down_ = key; }
  // Goes where that key leads. False when none has led out of `from`, the text cursor.
  bool leave_item(const std::optional<Cursor>& from);
  // By a page, or to an end of the file. False when the key does something else.
  bool move_far(const QKeyEvent& event);

  // Up and Down keep the column, as it is seen, also past shorter lines, until another key comes.
  void follow_key(int key);
  void forget_column() { column_.reset(); }

 private:
  void move_on(const Cursor& from, int key);
  void move_to_row(const Cursor& from, const LinePtr& line);
  void move_by_page(const Cursor& from, int direction);

  CanvasScene& scene_;
  int to_edit_left_or_right_up_down_ = 0;  // the arrow key that leads out
  std::optional<int> column_;
};
