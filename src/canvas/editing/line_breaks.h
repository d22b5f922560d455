#pragma once

#include "canvas/editing/line_cursor.h"

class CanvasScene;

// What Enter, Backspace and Delete do to the document at the borders of lines. The caller records
// it and has no line in edit meanwhile. All give back the place where editing goes on.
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
  Cursor remove_picture(const LinePtr& line, int start, int end);
  Cursor join(const LinePtr& above, const LinePtr& below);
  Cursor refuse_header(const Cursor& place);

  CanvasScene& scene_;
};
