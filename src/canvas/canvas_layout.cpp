#include "canvas/canvas_layout.h"

#include "canvas/document/canvas_tree.h"
#include "canvas/document/structure_lines.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/items/line_items.h"
#include "canvas/layout/house_fits.h"

namespace {

constexpr QPointF grid_start(20, 40);
constexpr double box_distance = 26;
constexpr double strip_distance = 18;
constexpr double column_distance = first_column_dis;  // has line numbers, too
constexpr double name_distance = 14;                  // from the left edge of the sheet
constexpr double room_right_of_lines = 36;
constexpr double room_below_lines = 8;
constexpr double room_around_grid = 200;

void measure(CodeLine& line, const CodeMetrics& metrics) {
  const auto with_pictures = line.extras ? LineItems::size_with_pictures(line) : std::nullopt;
  // A broken picture has no height.
  const QSize size =
      with_pictures ? with_pictures->expandedTo(metrics.size({})) : metrics.size(line.text_find());
  line.w = size.width();
  line.h = size.height();
}

void forget_sizes(const QList<LinePtr>& lines) {
  for (const LinePtr& line : lines) line->h = 0;
}

void stack_lines(LineColumn& column) {
  const CodeMetrics& metrics = CodeMetrics::of();
  const int indent = column.indent();
  double y = column.y;
  for (const LinePtr& line : column.list0()) {
    if (line->h == 0 || line->extras) measure(*line, metrics);  // a picture may have come or gone
    line->x = column.x + std::max(line->indent() - indent, 0) * metrics.advance();
    line->y = y;
    y += line->h;
  }
  fit_column_box(column);
}

// True when something in the house has another size now.
bool stack_lines(const House& house) {
  const auto size_of = [](const Box& box) { return std::pair(box.w, box.h); };
  const auto name_size = size_of(*house.name_line());
  measure(*house.name_line(), CodeMetrics::of());
  bool is_other_size = name_size != size_of(*house.name_line());
  for (const ColumnPtr& column : house.list0()) {
    const auto size = size_of(*column);
    stack_lines(*column);
    is_other_size |= size != size_of(*column);
  }
  return is_other_size;
}

QList<HousePtr> all_houses(const CanvasDocument& document) {
  return document.get_all_flow_house_from_canvas_scene() << document.structure_house();
}

// Those in which lines are others, or may be indented otherwise.
QList<HousePtr> houses_to_lay_out(const CanvasDocument& document, const DocumentChange& change) {
  QSet<HousePtr> houses(change.opened.begin(), change.opened.end());
  for (const LinePtr& line : change.changed) houses += get_house_of_item(*line);
  for (const ColumnPtr& column : change.columns) {
    const auto house = std::static_pointer_cast<House>(column->upitem());
    if (!house) return all_houses(document);  // the column is gone, and nothing tells from where
    houses += house;
  }
  return houses.values();
}

// Behind a box. Whole numbers can be added and taken off again without a rest, so that a moved box
// stands exactly where a new layout would put it.
double next_x(const Box& box, double distance) { return std::ceil(box.right()) + distance; }

void move_to(Box& box, double x, double y) {
  if (box.x != x || box.y != y) box.moveBy(x - box.x, y - box.y);
}

// Where the columns of a house begin so that none gets much higher than `height`.
QList<LinePtr> column_starts(const LineColumn& column, double height) {
  QList<LinePtr> starts;
  double top = column.y;
  const QList<LinePtr>& lines = column.list0();
  for (int i = 0; i < lines.size(); ++i) {
    if (!lines[i]->house()) continue;
    int start = i;
    while (start > 0 && lines[start - 1]->text_find().startsWith(u'@')) --start;
    if (lines[start]->y - top <= height) continue;
    starts += lines[start];
    top = lines[start]->y;
  }
  return starts;
}

// The structure lines arrange a whole document. Another one with the same text tells what they say
// of this house.
QList<LinePtr> saved_column_starts(const CanvasDocument& document, const House& house,
                                   const QStringList& structure_list) {
  CanvasDocument saved(document.text());
  apply_structure(saved, structure_list);
  const LinePtr header = house.name_line()->line_mapping();
  const LinePtr saved_header =
      saved.get_item_line_by_lineno_in_pyfile(header ? header->codelineno_with_comment() : 0);
  const HousePtr saved_house = saved_header ? saved_header->house() : nullptr;
  QList<LinePtr> starts;
  for (int i = 1; saved_house && i < saved_house->list0().size(); ++i) {
    const LinePtr& first_line = saved_house->list0()[i]->list0().first();
    starts += document.get_item_line_by_lineno_in_pyfile(first_line->codelineno_with_comment());
  }
  return starts;
}

}  // namespace

void CanvasLayout::arr_whole_grid_only() {
  forget_sizes(document_.item_line_list_as_codelineno());
  for (const HousePtr& house : all_houses(document_)) stack_lines(*house);
  place_boxes();
}

void CanvasLayout::follow(const DocumentChange& change) {
  forget_sizes(change.changed);
  forget_sizes(change.added);
  bool is_other_size = false;
  for (const HousePtr& house : houses_to_lay_out(document_, change))
    is_other_size |= stack_lines(*house);
  const bool has_other_boxes = !change.columns.isEmpty() || !change.moved.isEmpty() ||
                               !change.opened.isEmpty() || !change.closed.isEmpty();
  if (is_other_size || has_other_boxes) place_boxes();
}

bool CanvasLayout::follow_typing(const QList<LinePtr>& changed) {
  const CodeMetrics& metrics = CodeMetrics::of();
  const auto fits = [&, this](const LinePtr& line) {
    const double old_height = line->h;
    measure(*line, metrics);
    if (line->h != old_height || line->right() > line->upitem()->right()) return false;
    content_right_ = std::max(content_right_, line->right());
    return true;
  };
  if (std::all_of(changed.begin(), changed.end(), fits)) return false;
  constexpr int room_for_letters = 24;
  DocumentChange change;
  change.changed = changed;
  follow(change);
  const double content_right = content_right_;
  for (const LinePtr& line : changed) line->upitem()->w += room_for_letters * metrics.advance();
  place_boxes();
  content_right_ = content_right;  // nobody needs to scroll to free room
  return true;
}

QRectF CanvasLayout::bounds() const {
  const CanvasGrid& grid = *document_.canvas_whole_grid();
  return {0, 0, content_right_ + room_around_grid, grid.bottom() + room_around_grid};
}

void CanvasLayout::place_boxes() {
  CanvasGrid& grid = *document_.canvas_whole_grid();
  double y = grid_start.y();
  for (const auto& row : grid.list0()) {
    place(*row, grid_start.x(), y);
    y = row->bottom() + box_distance;
  }
  fit_house_to_items(grid);
  content_right_ = grid.right();
}

void CanvasLayout::place(GridRow& row, double x, double y) {
  for (const auto& cell : row.list0()) {
    place(*cell, x, y);
    x = next_x(*cell, box_distance);
  }
  fit_house_to_items(row);
}

void CanvasLayout::place(GridCell& cell, double x, double y) {
  for (const auto& strip : cell.list0()) {
    place(*strip, x, y);
    y = strip->bottom() + strip_distance;
  }
  fit_house_to_items(cell);
}

void CanvasLayout::place(HouseStrip& strip, double x, double y) {
  strip.x = x;
  double tallest_name = 0;
  for (const HousePtr& house : strip.list0())
    tallest_name = std::max(tallest_name, house->name_line()->h);
  for (const HousePtr& house : strip.list0()) {
    place(*house, x, y + tallest_name);
    x = next_x(*house, box_distance);
  }
  stack_house_lines(strip);
}

// `x` is the left edge of the sheet, `y` the lower edge of the name.
void CanvasLayout::place(House& house, double x, double y) {
  double column_x = x + first_column_dis;
  double highest = INFINITY;
  for (const ColumnPtr& column : house.list0()) {
    const double shift = std::nearbyint(column->shift());
    move_to(*column, column_x, y + shift);
    column_x = next_x(*column, column_distance);
    highest = std::min(highest, shift);
  }
  // The columns may all have been moved down, but none can go up into the name.
  const double room_above = std::max(highest, 0.);
  house.y = y + room_above;
  house.xdis = room_right_of_lines;
  house.ydis = room_below_lines;
  const bool is_structure_house = &house == document_.structure_house().get();
  const double outside = is_structure_house ? first_column_dis : 0;  // part of the sheet
  layout_structure_house(house, first_column_dis - outside,
                         outside - name_distance - room_right_of_lines);
  house.y = y;
  house.h += room_above;
  CodeLine& name = *house.name_line();
  name.x = x + name_distance;
  name.y = y - name.h;
}

void CanvasLayout::recreate_column_group_from_line(const LinePtr& line) {
  if (!line) return;
  document_.begin_column(line);
  lay_out_again(get_uphouse(*line));
}

void CanvasLayout::combine_column_by_pressmouse(const ColumnPtr& column) {
  if (!column) return;
  const auto house = std::static_pointer_cast<House>(column->upitem());
  document_.join_column(column);
  lay_out_again(house);
}

void CanvasLayout::show_as_single_column_group(const HousePtr& house) {
  if (!house) return;
  while (house->list0().size() > 1) document_.join_column(house->list0()[1]);
  lay_out_again(house);
}

void CanvasLayout::show_as_multiple_column_groups(const HousePtr& house, double height,
                                                  const QStringList& structure_list) {
  if (!house || !house->upitem()) return;
  show_as_single_column_group(house);
  QList<LinePtr> starts = saved_column_starts(document_, *house, structure_list);
  if (starts.isEmpty()) starts = column_starts(*house->list0().first(), height);
  for (const LinePtr& line : starts) document_.begin_column(line);
  lay_out_again(house);
}

void CanvasLayout::update_item_lineY(const HousePtr& house) {
  if (!house) return;
  for (const ColumnPtr& column : house->list0()) document_.shift_column(column, 0);
  place_boxes();
}

void CanvasLayout::move_columns(const QList<ColumnPtr>& columns, double dy) {
  for (const ColumnPtr& column : columns) document_.shift_column(column, column->shift() + dy);
  place_boxes();
}

void CanvasLayout::lay_out_again(const HousePtr& house) {
  if (house) stack_lines(*house);
  place_boxes();
}
