#pragma once

#include "canvas/document/canvas_boxes.h"

// How the lines of a file become its text again: where each of them ends and with what, and whether
// there is a byte-order mark.
class LineEndings {
 public:
  LineEndings() = default;
  // Those of a text that has these lines.
  LineEndings(const QString& text, const QList<LinePtr>& lines);

  bool has_byte_order_mark() const { return has_byte_order_mark_; }
  // Of the lines from `first` to `end` - 1, without the mark.
  QString text(const QList<LinePtr>& lines, int first, int end) const;

 private:
  LineEnd end_of(const QList<LinePtr>& lines, int index) const;

  bool has_byte_order_mark_ = false;
  bool ends_with_line_end_ = true;
  LineEnd line_end_ = LineEnd::Lf;  // of new lines
};
