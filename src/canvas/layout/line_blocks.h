#pragma once

#include <any>

#include "canvas/document/canvas_boxes.h"

// Cuts the lines of a column into blocks by their indentation and finds where blocks that are
// placed below each other have to go on in a new run. Nothing is moved.

struct LineRect {
  double x = 0;
  double y = 0;
  double w = 0;
  double h = 0;
  double right() const { return x + w; }
  double bottom() const { return y + h; }

  bool operator==(const LineRect&) const = default;
};

struct LineBlockBox : LineRect {
  QList<LineRect> lines;
  QList<std::shared_ptr<LineBlockBox>> lines_rects;  // its parts, once it was split
  int start_index = 0;                               // in the column
  int end_index = -1;                                // of the last line
  std::weak_ptr<LineBlockBox> up_rect;               // of which it is a part
  double moved_y = -1;                               // where its first line is placed
};

std::shared_ptr<LineBlockBox> line_block_from_column(const LineColumn& column);

struct LeadingLines {
  double minimum_x;  // of the lines that were looked at last
  QList<LineRect> head;
};
// Takes out the first lines as long as each stands left of all below it; the last line stays.
// Throws std::out_of_range when there are fewer than two lines.
LeadingLines take_leading_outdented_lines(QList<LineRect>& lines);

// Takes out the leading lines, which it returns, and begins a part at each leftmost of the others.
// Throws like take_leading_outdented_lines().
QList<LineRect> split_line_block(const std::shared_ptr<LineBlockBox>& up_lines_Rect);

// The parts of a split block that begin a new run, so that each run from `from_index` on ends at
// `suit_bottom` or above. A part that is too high by itself has a run of its own. Throws
// std::out_of_range when the block was never split.
QList<int> find_line_block_breaks(const LineBlockBox& up_lines_Rect, int from_index,
                                  double suit_bottom);

struct NestedValueNode {
  std::any value;
  QList<NestedValueNode> sublist;
};
