#include "canvas/layout/box_search.h"

#include <span>

namespace {

// A press closely behind the longest line of a column still means that line, not the next column.
constexpr double behind_text = 12;

template <typename Member>
std::span<const std::shared_ptr<Member>> members_between(
    const QList<std::shared_ptr<Member>>& members, double Box::*start, double Box::*size,
    double from, double to) {
  const auto ends_before = [=](const auto& box) { return (*box).*start + (*box).*size <= from; };
  const auto begins_before = [=](const auto& box) { return (*box).*start <= to; };
  const auto* end = members.constData() + members.size();
  const auto* first = std::partition_point(members.constData(), end, ends_before);
  return {first, std::partition_point(first, end, begins_before)};
}

template <typename Members>
auto at_height_of(const QRectF& rect, const Members& members) {
  return members_between(members, &Box::y, &Box::h, rect.top() - text_drop,
                         rect.bottom() - text_drop);
}

// The sheet of the structure house begins left of its box.
template <typename Members>
auto in_width_of(const QRectF& rect, const Members& members) {
  return members_between(members, &Box::x, &Box::w, rect.left(), rect.right() + first_column_dis);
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
  const double left = own.x - first_column_dis;
  const double right =
      column + 1 < columns.size() ? columns[column + 1]->x - first_column_dis : house.right();
  return {left, own.y + text_drop, right - left, own.h};
}

}  // namespace

QRectF sheet_of(const House& house) {
  const double left = house.indent() < 0 ? first_column_dis : 0;
  const CodeLine& name = *house.name_line();
  return {house.x - left, name.y + text_drop, house.w + left, house.bottom() - name.y};
}

QRectF row_of(const CodeLine& line) {
  if (line.kind() == CodeLine::Kind::Name) return name_band(*line.house());
  const BoxPtr column = line.upitem();
  const auto house = std::static_pointer_cast<House>(column ? column->upitem() : nullptr);
  if (!house) return {};
  const QRectF rows = rows_of(*house, house->index_of(*column));
  return {rows.left(), line.y + text_drop, rows.width(), line.h};
}

QList<House*> houses_in(const CanvasGrid& grid, const QRectF& rect) {
  QList<House*> houses;
  for (const auto& row : at_height_of(rect, grid.list0())) {
    for (const auto& cell : in_width_of(rect, row->list0())) {
      for (const auto& strip : at_height_of(rect, cell->list0())) {
        for (const auto& house : in_width_of(rect, strip->list0())) {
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
    for (qsizetype column = 0; column < house->list0().size(); ++column) {
      if (!meet(rows_of(*house, column), rect)) continue;
      for (const LinePtr& line : at_height_of(rect, house->list0()[column]->list0()))
        lines += line.get();
    }
  }
  return lines;
}

LinePtr line_at(const CanvasGrid& grid, const QPointF& point) {
  const QList<House*> houses = houses_in(grid, {point, QSizeF(0, 0)});
  if (houses.isEmpty()) return nullptr;
  const House& house = *houses.first();
  if (point.y() < house.y + text_drop) return house.name_line();
  const auto ends_before = [&point](const ColumnPtr& column) {
    return column->right() + behind_text <= point.x();
  };
  const QList<ColumnPtr>& columns = house.list0();
  const ColumnPtr& column = *std::partition_point(columns.begin(), columns.end() - 1, ends_before);
  const auto lines = at_height_of({point, QSizeF(0, 0)}, column->list0());
  return lines.empty() ? nullptr : lines.front();
}
