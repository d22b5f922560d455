#include "canvas/search/compared_places.h"

#include <QGraphicsView>

#include "base/python_text.h"
#include "canvas/document/line_indentation.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/items/line_places.h"
#include "canvas/layout/box_search.h"

namespace {

using Difference = SceneCompare::Difference;

NewRows measure_rows(const QStringList& new_lines) {
  constexpr double margin = 6;
  const CodeMetrics& metrics = CodeMetrics::of();
  int common_indent = std::numeric_limits<int>::max();
  QSizeF size(0, metrics.line_height());
  for (const QString& line : new_lines) {
    if (is_blank(line)) continue;
    const int indent = indent_width(line);
    common_indent = std::min(common_indent, indent);
    const QSizeF text = metrics.size(QStringView(line).sliced(indentation_length(line)));
    size = size.expandedTo({text.width() + indent * metrics.advance(), text.height()});
  }
  if (size.width() == 0) common_indent = 0;
  const double text_start = margin + (2 - common_indent) * metrics.advance();
  size.rwidth() += text_start + margin;
  return {size, margin, text_start};
}

// Of the lines that a column has between two heights.
double end_of_texts(const LineColumn& column, double top, double bottom) {
  constexpr int most_measured = 100;
  const QList<LinePtr>& lines = column.list0();
  const auto top_of = [&column](const LinePtr& line) {
    return column.top() + text_drop + column.top_of(*line);
  };
  const auto bottom_of = [&top_of](const LinePtr& line) { return top_of(line) + line->h; };
  const auto first = std::ranges::upper_bound(lines, top, {}, bottom_of);
  const auto end = std::ranges::lower_bound(first, lines.end(), bottom, {}, top_of);
  if (end - first > most_measured) return column.right();
  double right = column.left();
  for (auto line = first; line != end; ++line) right = std::max(right, (*line)->right());
  return right;
}

// Of the old lines in the column where the difference begins. There they have no others between
// them, while the houses that they open stand elsewhere.
const CodeLine& last_old_line(const Difference& difference) {
  const QList<LinePtr>& lines = column_shown_below(*difference.line).list0();
  const auto last = std::find_if(difference.old_lines.rbegin(), difference.old_lines.rend(),
                                 [](const LinePtr& line) { return is_on_canvas(line); });
  const int place = std::max((*last)->place(), difference.line->place());
  return **(std::ranges::upper_bound(lines, place, {}, &CodeLine::place) - 1);
}

// Of an insertion, so that its outline lies on the rule.
constexpr double outline_edge = 2;

QSizeF size_of_new_lines(const Difference& difference) {
  const QSizeF row = rows_of_new_lines(difference.new_lines).size;
  return {row.width(), row.height() * double(difference.new_lines.size())};
}

QRectF place_beside(const Difference& difference) {
  constexpr double gap = 48;  // a label fits in
  const bool replaces = !difference.old_lines.isEmpty();
  const QRectF row = row_of(*difference.line);
  QRectF place({0, replaces ? row.top() : row.bottom() - outline_edge / 2},
               size_of_new_lines(difference));
  // Added lines touch the one above, so they keep clear of that, too.
  place.moveLeft(gap +
                 end_of_texts(column_shown_below(*difference.line), place.top(), place.bottom()));
  // Or the old row would go on behind it.
  if (replaces) place.setRight(std::max(place.right(), row.right()));
  return place;
}

// As wide as the rows that it hides, or half lines would stick out.
QRectF place_below(const Difference& difference) {
  const QRectF row = row_of(*difference.line);
  const double top = difference.old_lines.isEmpty() ? row.bottom() - outline_edge / 2
                                                    : place_of_old_lines(difference).bottom();
  QRectF place({left_of_new_rows(difference), top}, size_of_new_lines(difference));
  place.setLeft(std::min(place.left(), row.left()));
  place.setRight(std::max(place.right(), row.right()));
  return place;
}

// From the beginning of the line, by which the user knows where he is.
QRectF place_with_line(const Difference& difference) {
  QRectF place = place_of_difference(difference);
  place.setLeft(std::min(place.left(), row_of(*difference.line).left()));
  return place;
}

QRectF part_in_room(const Difference& difference, QSizeF room) {
  QRectF part = place_with_line(difference);
  const QRectF new_lines = place_of_new_lines(difference);
  const double enough = std::min(new_lines.width() * 2 / 3, room.width() / 2);
  const bool shows_enough = new_lines.left() + enough <= part.left() + room.width();
  const double most_left = new_lines.isEmpty() || shows_enough ? part.left() : new_lines.left();
  part.setRight(std::min(part.right(), most_left + room.width()));
  part.setLeft(std::max(part.left(), part.right() - room.width()));
  part.setHeight(std::min(part.height(), room.height()));
  return part;
}

constexpr int side_margin = 16;

// Room for the code around it, and for the label in the lower corner.
int height_margin(const QGraphicsView& view) { return std::max(32, view.viewport()->height() / 6); }

QSizeF size_in_sight(const QGraphicsView& view) {
  const int height = height_margin(view);
  const QMargins margins(side_margin, height, side_margin, height);
  return view.mapToScene(view.viewport()->rect() - margins).boundingRect().size();
}

}  // namespace

const NewRows& rows_of_new_lines(const QStringList& new_lines) {
  // Each scroll and paint asks for those of the difference on show, which can be a whole file.
  static QStringList measured;
  static NewRows rows;
  if (!measured.isSharedWith(new_lines)) {
    measured = new_lines;
    rows = measure_rows(new_lines);
  }
  return rows;
}

double left_of_new_rows(const Difference& difference) {
  if (!difference.stands_below) return place_of_new_lines(difference).left();
  return left_of_code_below(*difference.line) - rows_of_new_lines(difference.new_lines).text_start;
}

QRectF place_of_new_lines(const Difference& difference) {
  if (difference.new_lines.isEmpty() || !is_on_canvas(difference.line)) return {};
  return difference.stands_below ? place_below(difference) : place_beside(difference);
}

QRectF place_of_old_lines(const Difference& difference) {
  if (difference.old_lines.isEmpty() || !is_on_canvas(difference.line)) return {};
  return row_of(*difference.line) | row_of(last_old_line(difference));
}

QRectF rule_of_new_lines(const Difference& difference) {
  constexpr double reach = 6;
  if (!difference.old_lines.isEmpty() || !is_on_canvas(difference.line)) return {};
  const QRectF row = row_of(*difference.line);
  return {row.left(), row.bottom() - reach, row.width(), 2 * reach};
}

QRectF place_of_difference(const Difference& difference) {
  return place_of_old_lines(difference) | place_of_new_lines(difference);
}

bool fits_only_below(const QGraphicsView& view, Difference difference) {
  const QSizeF room = size_in_sight(view);
  difference.stands_below = false;
  if (place_with_line(difference).width() <= room.width()) return false;
  difference.stands_below = true;
  return place_of_difference(difference).height() <= room.height();
}

void scroll_to_difference(QGraphicsView& view, const Difference& difference) {
  if (!is_on_canvas(difference.line)) return;
  view.ensureVisible(part_in_room(difference, size_in_sight(view)), side_margin,
                     height_margin(view));
}
