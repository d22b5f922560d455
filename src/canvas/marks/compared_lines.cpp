#include "canvas/marks/compared_lines.h"

#include "canvas/canvas_scene.h"
#include "canvas/document/line_indentation.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/drawing/painting.h"
#include "canvas/items/line_places.h"
#include "canvas/search/compared_places.h"

namespace {

constexpr double mark_width = 2;

// Half of the sign, which stands in the column of the line numbers.
double plus_size(const QPainter& painter) { return std::max(5.5, at_least(3, painter)); }

// Where new lines belong that replace nothing.
void draw_rule(QPainter& painter, const QRectF& row) {
  const double width = at_least(mark_width, painter);
  const double size = plus_size(painter);
  const QPointF center(row.left() + first_column_dis - 20.5, row.bottom());
  const auto fill = [&](double left, double right, double height) {
    painter.fillRect(QRectF(left, center.y() - height / 2, right - left, height),
                     QColor(executed_color));
  };
  fill(row.left(), center.x() - size - width, width);
  fill(center.x() - size, center.x() + size, width);
  fill(center.x() - width / 2, center.x() + width / 2, 2 * size);
  fill(center.x() + size + width, row.right(), width);
}

// Beside each other both begin at the same height, but lines that stay can stand below the shorter
// ones.
QPolygonF corners_around(const QRectF& old_lines, const QRectF& new_lines) {
  const bool is_below = new_lines.top() > old_lines.top();
  if (old_lines.isEmpty() || new_lines.isEmpty() || is_below) {
    const QRectF place = old_lines | new_lines;
    return QList{place.topLeft(), place.topRight(), place.bottomRight(), place.bottomLeft()};
  }
  const double step =
      old_lines.bottom() > new_lines.bottom() ? old_lines.right() : new_lines.left();
  return QList<QPointF>{old_lines.topLeft(),        new_lines.topRight(),
                        new_lines.bottomRight(),    {step, new_lines.bottom()},
                        {step, old_lines.bottom()}, old_lines.bottomLeft()};
}

QPainterPath with_round_corners(const QPolygonF& corners, double radius) {
  const auto towards = [radius](QPointF from, QPointF to) {
    const QLineF side(from, to);
    return side.pointAt(std::min(0.5, radius / side.length()));
  };
  QPainterPath path(towards(corners.first(), corners.last()));
  for (qsizetype i = 0; i < corners.size(); ++i) {
    const QPointF corner = corners[i];
    if (i > 0) path.lineTo(towards(corner, corners[i - 1]));
    path.quadTo(corner, towards(corner, corners[(i + 1) % corners.size()]));
  }
  path.closeSubpath();
  return path;
}

void draw_outline(QPainter& painter, const SceneCompare::Difference& difference,
                  const QRectF& exposed) {
  constexpr double corner = 4;
  const double width = at_least(mark_width, painter);
  const auto place_around = [width](const QRectF& place) {
    return place.isEmpty() ? place : place + QMarginsF(1, 1, 1, 1) * (width / 2);
  };
  QPolygonF corners = corners_around(place_around(place_of_old_lines(difference)),
                                     place_around(place_of_new_lines(difference)));
  // What reaches far out of sight would take long.
  const QRectF reach = exposed + QMarginsF(1, 1, 1, 1) * (4 * corner + 2 * width);
  for (QPointF& point : corners)
    point = {std::clamp(point.x(), reach.left(), reach.right()),
             std::clamp(point.y(), reach.top(), reach.bottom())};
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(QColor(accent_color), width));
  painter.setBrush(Qt::NoBrush);
  painter.drawPath(with_round_corners(corners, corner));
  painter.restore();
}

// In which the code has its place.
LexerState state_at(const SceneCompare::Difference& difference) {
  const CodeLine& line = *difference.line;
  if (!difference.old_lines.isEmpty()) return line.lexer_state();
  if (line.house()) return {};  // the line above is another one
  return line_shape(line.source(), line.lexer_state()).end;
}

}  // namespace

bool ComparedLines::goes_out(const CodeLine& line) {
  const LinePtr header = line.line_mapping();
  return old_lines_.contains(scene_.compare().old_lines(), header ? *header : line);
}

void ComparedLines::draw(QPainter& painter, const QRectF& exposed) {
  if (!scene_.compare().in_compare_content()) return;
  draw_places(painter, exposed);
  const Difference* shown = scene_.compare().shown_difference();
  if (!shown) return;
  CodePainter code(painter, exposed);
  draw_new_lines(painter, code, *shown);
  if (is_on_canvas(shown->line)) draw_outline(painter, *shown, exposed);
}

void ComparedLines::draw_places(QPainter& painter, const QRectF& exposed) {
  const double reach = plus_size(painter);
  const QRectF rows = exposed.adjusted(0, -reach, 0, reach);
  for (const CodeLine* line : lines_in(*scene_.document().canvas_whole_grid(), rows)) {
    const auto found = differences_.find(scene_.compare().diff_lines(), *line);
    const auto is_new = [](const Difference& difference) { return difference.old_lines.isEmpty(); };
    if (std::ranges::any_of(found, is_new)) draw_rule(painter, row_of(*line));
  }
}

void ComparedLines::draw_new_lines(QPainter& painter, CodePainter& code,
                                   const Difference& difference) {
  const QRectF plate = place_of_new_lines(difference);
  const QRectF seen = plate & code.reach();
  if (seen.isEmpty()) return;
  painter.fillRect(seen, QColor(new_line_color));
  const NewRows& rows = rows_of_new_lines(difference.new_lines);
  const double left = left_of_new_rows(difference);
  const double height = rows.size.height();
  const auto first = qsizetype((seen.top() - plate.top()) / height);
  const qsizetype end =
      std::min(difference.new_lines.size(), qsizetype((seen.bottom() - plate.top()) / height) + 1);
  for (qsizetype index = first; index < end; ++index) {
    const QStringView line = difference.new_lines[index];
    const QPointF place(left, plate.top() + double(index) * height - text_drop);
    const double text_start = rows.text_start + indent_width(line) * CodeMetrics::of().advance();
    code.add_text(place + QPointF(rows.sign_start, 0), u"+", executed_color);
    code.add_code(place + QPointF(text_start, 0), line.sliced(indentation_length(line)),
                  state_in(difference, index));
  }
  code.draw();
}

LexerState ComparedLines::state_in(const Difference& difference, qsizetype index) {
  const LexerState start = state_at(difference);
  if (!new_lines_.isSharedWith(difference.new_lines) || states_.first() != start) {
    new_lines_ = difference.new_lines;
    states_ = {start};
  }
  const auto state = [this](qsizetype line) {
    return state_before(new_lines_.at(line), states_.at(line));
  };
  while (states_.size() <= index) {
    const qsizetype last = states_.size() - 1;
    states_ += line_shape(new_lines_.at(last), state(last)).end;
  }
  return state(index);
}
