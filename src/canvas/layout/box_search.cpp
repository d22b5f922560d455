#include "canvas/layout/box_search.h"

#include <span>

namespace {

// A press closely behind the longest line of a column still means that line, not the next column.
constexpr double behind_text = 12;

// The members of a box that begin before `to` and end behind `from`.
template <typename Member, typename Start>
std::span<const std::shared_ptr<Member>> members_between(const Group<Member>& group,
                                                         const Start& start, double Box::*size,
                                                         double from, double to) {
  const auto ends_before = [&](const Box& box) { return start(box) + box.*size <= from; };
  const auto begins_before = [&](const Box& box) { return start(box) <= to; };
  const auto box = [](const auto& member) -> const Box& { return *member; };
  const auto* begin = group.list0().constData();
  const auto* end = begin + group.list0().size();
  const auto* first = std::ranges::partition_point(begin, end, ends_before, box);
  return {first, std::ranges::partition_point(first, end, begins_before, box)};
}

// The rectangle counts from the corner of the box, like its members.
template <typename Member>
auto at_height_of(const QRectF& rect, const Group<Member>& group) {
  const auto top = [&group](const Box& box) { return group.top_of(box); };
  return members_between(group, top, &Box::h, rect.top() - text_drop, rect.bottom() - text_drop);
}

// The sheet of the structure house begins left of its box.
template <typename Member>
auto in_width_of(const QRectF& rect, const Group<Member>& group) {
  const auto left = [](const Box& box) { return box.x; };
  return members_between(group, left, &Box::w, rect.left(), rect.right() + first_column_dis);
}

// As it counts from a member.
QRectF within(const Box& group, const Box& member, const QRectF& rect) {
  return rect.translated(-member.x, -group.top_of(member));
}

// Also for a rectangle that is only a point.
bool meet(const QRectF& a, const QRectF& b) {
  return a.left() <= b.right() && b.left() <= a.right() && a.top() <= b.bottom() &&
         b.top() <= a.bottom();
}

QRectF name_band(const House& house) {
  QRectF band = sheet_of(house);
  band.setHeight(house.name_line()->h);
  return band;
}

// The part of a sheet in which the rows of a column are.
QRectF rows_of(const House& house, qsizetype column) {
  const QList<ColumnPtr>& columns = house.list0();
  const LineColumn& own = *columns[column];
  const double right =
      column + 1 < columns.size() ? columns[column + 1]->x - first_column_dis : house.w;
  return {own.left() - first_column_dis, own.top() + text_drop, right - own.x + first_column_dis,
          own.h};
}

}  // namespace

QRectF sheet_of(const House& house) {
  const double left = house.indent() < 0 ? first_column_dis : 0;
  const CodeLine& name = *house.name_line();
  return {house.left() - left, house.top() - name.h + text_drop, house.w + left, name.h + house.h};
}

QRectF row_of(const CodeLine& line) {
  if (line.kind() == CodeLine::Kind::Name) return name_band(*line.house());
  const BoxPtr column = line.upitem();
  const auto house = std::static_pointer_cast<House>(column ? column->upitem() : nullptr);
  if (!house) return {};
  const QRectF rows = rows_of(*house, house->index_of(*column));
  const Box& place = line;
  return {rows.left(), rows.top() + column->top_of(place), rows.width(), line.h};
}

QList<House*> houses_in(const CanvasGrid& grid, const QRectF& rect) {
  QList<House*> houses;
  const QRectF in_grid = rect.translated(-grid.x, -grid.y);
  for (const auto& row : at_height_of(in_grid, grid)) {
    const QRectF in_row = within(grid, *row, in_grid);
    for (const auto& cell : in_width_of(in_row, *row)) {
      const QRectF in_cell = within(*row, *cell, in_row);
      for (const auto& strip : at_height_of(in_cell, *cell)) {
        const QRectF in_strip = within(*cell, *strip, in_cell);
        for (const auto& house : in_width_of(in_strip, *strip)) {
          if (meet(sheet_of(*house), rect)) houses += house.get();
        }
      }
    }
  }
  return houses;
}

QList<CodeLine*> lines_in(const CanvasGrid& grid, const QRectF& rect) {
  QList<CodeLine*> lines;
  for (const House* house : houses_in(grid, rect)) {
    if (meet(name_band(*house), rect)) lines += house->name_line().get();
    for (qsizetype index = 0; index < house->list0().size(); ++index) {
      if (!meet(rows_of(*house, index), rect)) continue;
      const LineColumn& column = *house->list0()[index];
      const QRectF in_column = rect.translated(0, -column.top());
      for (const LinePtr& line : at_height_of(in_column, column)) lines += line.get();
    }
  }
  return lines;
}

LinePtr line_at(const CanvasGrid& grid, const QPointF& point) {
  const QList<House*> houses = houses_in(grid, {point, QSizeF(0, 0)});
  if (houses.isEmpty()) return nullptr;
  const House& house = *houses.first();
  if (point.y() < house.top() + text_drop) return house.name_line();
  const auto ends_before = [&point](const ColumnPtr& column) {
    return column->right() + behind_text <= point.x();
  };
  const QList<ColumnPtr>& columns = house.list0();
  const ColumnPtr& column = *std::partition_point(columns.begin(), columns.end() - 1, ends_before);
  const auto lines = at_height_of({point.x(), point.y() - column->top(), 0, 0}, *column);
  return lines.empty() ? nullptr : lines.front();
}
