#pragma once

#include "canvas/scene_state.h"

class CanvasScene;

// What Enter, Backspace and Delete do at the borders of lines. Each is one undo step.
class LineBreaks {
 public:
  using Cursor = SceneEdit::Cursor;

  explicit LineBreaks(CanvasScene& scene) : scene_(scene) {}

  // At the beginning of a text, the line keeps what it is and gets an empty one above it.
  void split(const Cursor& place);
  // Backspace at the beginning of an item.
  void remove_left_of(CanvasCodeLineItem& item);
  // Delete at the end of an item.
  void remove_right_of(CanvasCodeLineItem& item);

 private:
  void open_line_above(const LinePtr& line);
  int indent_below(const CodeLine& line, QStringView text) const;
  void outdent(const LinePtr& line, int indent);
  void remove_picture(const LinePtr& line, int start, int end);
  void join(const LinePtr& above, const LinePtr& below);
  void take_out_empty(const LinePtr& line, const Cursor& next);

  CanvasScene& scene_;
};
