#include "canvas/layout/line_blocks.h"

#include <algorithm>
#include <stdexcept>

namespace {

LineRect bounds_of(const QList<LineRect>& lines) {
  const double x = std::ranges::min(lines, {}, &LineRect::x).x;
  const double y = std::ranges::min(lines, {}, &LineRect::y).y;
  return {x, y, std::ranges::max(lines, {}, &LineRect::right).right() - x,
          std::ranges::max(lines, {}, &LineRect::bottom).bottom() - y};
}

}  // namespace

std::shared_ptr<LineBlockBox> line_block_from_column(const LineColumn& column) {
  QList<LineRect> lines;
  for (const LinePtr& line : column.list0()) lines += {line->left(), line->top(), line->w, line->h};
  return std::make_shared<LineBlockBox>(
      LineBlockBox{{column.left(), column.top(), column.w, column.h},
                   lines,
                   {},
                   0,
                   int(lines.size()) - 1,
                   {},
                   column.top()});
}

LeadingLines take_leading_outdented_lines(QList<LineRect>& lines) {
  if (lines.size() < 2) throw std::out_of_range("a single line has no lines below it");
  LeadingLines leading{};
  while (lines.size() > 1) {
    const double first = lines.first().x;
    const double below =
        std::ranges::min_element(lines.cbegin() + 1, lines.cend(), {}, &LineRect::x)->x;
    leading.minimum_x = std::min(first, below);
    if (first >= below) break;
    leading.head += lines.takeFirst();
  }
  return leading;
}

QList<LineRect> split_line_block(const std::shared_ptr<LineBlockBox>& up_lines_Rect) {
  QList<LineRect>& lines = up_lines_Rect->lines;
  const LeadingLines leading = take_leading_outdented_lines(lines);
  const double moved_y = (leading.head.isEmpty() ? 0 : lines.first().y - leading.head.first().y) +
                         up_lines_Rect->moved_y;

  up_lines_Rect->lines_rects.clear();
  int index = up_lines_Rect->start_index + int(leading.head.size());
  for (auto begin = lines.cbegin(); begin != lines.cend();) {
    const auto end = std::find_if(begin + 1, lines.cend(), [&leading](const LineRect& line) {
      return line.x <= leading.minimum_x;
    });
    const QList<LineRect> part(begin, end);
    const int next = index + int(part.size());
    up_lines_Rect->lines_rects += std::make_shared<LineBlockBox>(
        LineBlockBox{bounds_of(part), part, {}, index, next - 1, up_lines_Rect, moved_y});
    index = next;
    begin = end;
  }
  return leading.head;
}

QList<int> find_line_block_breaks(const LineBlockBox& up_lines_Rect, int from_index,
                                  double suit_bottom) {
  const auto& parts = up_lines_Rect.lines_rects;
  if (parts.isEmpty()) throw std::out_of_range("the block was not split");
  QList<int> current_solution;
  int run = from_index;  // its first part
  const auto fits = [&](int index) {
    return parts[index]->bottom() - parts[run]->y + parts[run]->moved_y <= suit_bottom;
  };
  for (int i = from_index; i < parts.size(); ++i) {
    if (fits(i)) continue;
    if (i > run) {
      current_solution += run = i;
      if (i == parts.size() - 1 || fits(i)) continue;
    }
    current_solution += run = i + 1;
  }
  return current_solution;
}
