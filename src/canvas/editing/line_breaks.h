#pragma once

#include "canvas/editing/line_cursor.h"

class CanvasScene;

// What Enter, Backspace and Delete do at the borders of lines. Each is one undo step. No line is in
// edit meanwhile, and what was typed is recorded; all give back the place where editing goes on.
class LineBreaks {
 public:
  using Cursor = LineCursor;

  explicit LineBreaks(CanvasScene& scene) : scene_(scene) {}

  // At the beginning of a text, the line keeps what it is and gets an empty one above it.
  Cursor split(const Cursor& place);
  // Backspace at the beginning of an item.
  Cursor remove_left_of(const Cursor& place);
  // Delete at the end of an item.
  Cursor remove_right_of(const Cursor& place);

 private:
  Cursor fill_placeholder(const CodeLine& placeholder);
  void open_line_above(const LinePtr& line);
  LinePtr split_text(const LinePtr& line, int index);
  Cursor leave_empty_house(const Cursor& place);
  void outdent(const LinePtr& line, int indent);
  Cursor remove_picture(const LinePtr& line, int start, int end);
  Cursor join(const LinePtr& above, const LinePtr& below);
  void take_out(const LinePtr& line);
  Cursor refuse_header(const Cursor& place);

  CanvasScene& scene_;
};
