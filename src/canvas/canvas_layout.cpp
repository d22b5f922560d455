#include "canvas/canvas_layout.h"

#include <QRegularExpression>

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
// A talk with an AI has no line numbers, so the room for them lies outside of the picture.
constexpr QPointF talk_start(27 - first_column_dis, 12);
constexpr double room_around_talk = 27;

QSize size_of(const CodeLine& line) {
  const CodeMetrics& metrics = CodeMetrics::of();
  const auto with_pictures = line.extras ? LineItems::size_with_pictures(line) : std::nullopt;
  // A broken picture has no height.
  return with_pictures ? with_pictures->expandedTo(metrics.size({}))
                       : metrics.size(line.text_find());
}

void measure(CodeLine& line) {
  const QSize size = size_of(line);
  line.w = size.width();
  line.h = size.height();
}

// Lays out the members that may have changed and puts them below each other. Those above and below
// keep their distance from the upper and the lower end.
template <typename Member, typename LayOut>
void stack(Group<Member>& group, double distance, const LayOut& lay_out) {
  const auto box = [&group](int index) -> Box& { return *group.list0()[index]; };
  const int count = int(group.list0().size());
  const int end = std::min(group.to_lay_out.end, count);
  const int first = std::min(group.to_lay_out.first, end);
  for (int i = first; i > 0 && box(i - 1).y < 0; --i) box(i - 1).y += group.h;
  for (int i = end; i < count && box(i).y >= 0; ++i) box(i).y -= group.h;

  double y = first > 0 ? box(first - 1).y + box(first - 1).h + distance : 0;
  for (int i = first; i < end; ++i) {
    const double old_right = box(i).x + box(i).w;
    lay_out(*group.list0()[i]);
    const double right = box(i).x + box(i).w;
    group.may_be_narrower |= old_right >= group.w && right < old_right;
    group.w = std::max(group.w, right);
    box(i).y = y;
    y += box(i).h + distance;
  }
  group.h = end < count ? y - box(end).y : y - distance;
  group.to_lay_out = {};
}

template <typename Member>
void fit_width(Group<Member>& group) {
  if (!group.may_be_narrower) return;
  double width = 0;
  for (const std::shared_ptr<Member>& member : group.list0()) {
    const Box& box = *member;
    width = std::max(width, box.x + box.w);
    if (width >= group.w) break;  // no other is wider
  }
  group.w = width + group.xdis;
  group.may_be_narrower = group.xdis > 0;
}

void lay_out_lines(LineColumn& column, int edge) {
  const double advance = CodeMetrics::of().advance();
  if (std::exchange(column.edge, edge) != edge)
    column.to_lay_out.add(0, int(column.list0().size()));
  const auto lay_out_line = [&](CodeLine& line) {
    if (line.h == 0) measure(line);
    static_cast<Box&>(line).x = std::max(line.indent() - edge, 0) * advance;
  };
  if (column.to_lay_out.is_set()) stack(column, 0, lay_out_line);
  fit_width(column);
}

void lay_out_everything(LineColumn& column) {
  column.to_lay_out.add(0, int(column.list0().size()));
  for (const LinePtr& line : column.list0()) line->h = 0;
}

template <typename Member>
void lay_out_everything(Group<Member>& group) {
  group.to_lay_out.add(0, int(group.list0().size()));
  for (const std::shared_ptr<Member>& member : group.list0()) lay_out_everything(*member);
}

// Lines that may have another size or place.
void lay_out_again(const QList<LinePtr>& lines) {
  for (const LinePtr& line : lines) {
    line->h = 0;
    const auto column = std::dynamic_pointer_cast<LineColumn>(line->upitem());
    if (!column) {
      line->needs_layout();
      continue;
    }
    column->members_changed(column->index_of(*line), 1, 1);
    column->xdis = 0;
  }
}

// Behind a box. Whole numbers can be added and taken off again without a rest, so that a moved box
// stands exactly where a new layout would put it.
double next_x(const Box& box, double distance) { return std::ceil(box.x + box.w) + distance; }

// Whether a statement of the house itself begins there, and not a part of one above it.
bool can_begin_column(const CodeLine& line, int edge) {
  static const QRegularExpression other_part("^(elif|else|except|finally)\\b");
  const QStringView text = line.text_find();
  return !text.isEmpty() && line.indent() <= edge && !line.lexer_state().is_open() &&
         !other_part.match(text.toString()).hasMatch();
}

// Where the columns of a house begin so that none gets much higher than `height`.
QList<LinePtr> column_starts(const LineColumn& column, double height) {
  QList<LinePtr> starts;
  double top = 0;
  const QList<LinePtr>& lines = column.list0();
  for (int i = 0; i < lines.size(); ++i) {
    if (!can_begin_column(*lines[i], column.edge)) continue;
    int start = i;
    while (start > 0 && lines[start - 1]->text_find().startsWith(u'@')) --start;
    const double y = column.top_of(*lines[start]);
    if (y - top <= height) continue;
    starts += lines[start];
    top = y;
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
  lay_out_everything(*document_.canvas_whole_grid());
  lay_out();
}

void CanvasLayout::follow(const DocumentChange& change, const QList<LinePtr>& lines_with_items) {
  lay_out_again(change.changed);
  lay_out_again(change.added);
  for (const LinePtr& line : lines_with_items)
    if (size_of(*line) != QSizeF(line->w, line->h).toSize()) lay_out_again({line});
  for (const HousePtr& house : change.opened) house->name_line()->needs_layout();
  for (const ColumnPtr& column : change.columns) {
    column->xdis = 0;
    if (column->may_be_narrower) column->needs_layout();
  }
  lay_out();
}

bool CanvasLayout::follow_typing(const QList<LinePtr>& changed) {
  const auto fits = [this](const LinePtr& line) {
    const QSizeF old_size(line->w, line->h);
    measure(*line);
    const BoxPtr around = line->upitem();
    const auto column = std::dynamic_pointer_cast<LineColumn>(around);
    if (column)
      column->may_be_narrower |= line->w < old_size.width();
    else if (line->w < old_size.width())
      line->needs_layout();  // the house is as wide as its name, but can wait
    if (line->h != old_size.height() || line->right() > around->right()) return false;
    content_right_ = std::max(content_right_, line->right());
    return true;
  };
  if (std::all_of(changed.begin(), changed.end(), fits)) return false;
  constexpr int room_for_letters = 24;
  DocumentChange change;
  change.changed = changed;
  follow(change);
  const double content_right = content_right_;
  for (const LinePtr& line : changed) {
    const auto column = std::dynamic_pointer_cast<LineColumn>(line->upitem());
    if (!column) continue;
    column->xdis = room_for_letters * CodeMetrics::of().advance();
    column->may_be_narrower = true;
    column->needs_layout();
  }
  lay_out();
  content_right_ = content_right;  // nobody needs to scroll to free room
  return true;
}

QRectF CanvasLayout::bounds() const {
  const CanvasGrid& grid = *document_.canvas_whole_grid();
  const double room = is_talk() ? room_around_talk : room_around_grid;
  return {0, 0, content_right_ + room, grid.bottom() + room};
}

void CanvasLayout::fill_width(double width) {
  if (std::exchange(view_width_, width) == width) return;
  document_.structure_house()->list0().first()->needs_layout();
  lay_out();
}

bool CanvasLayout::is_talk() const {
  return document_.reading() == CanvasDocument::Reading::Conversation;
}

void CanvasLayout::lay_out() {
  CanvasGrid& grid = *document_.canvas_whole_grid();
  if (!grid.to_lay_out.is_set()) return;
  const QPointF start = is_talk() ? talk_start : grid_start;
  grid.x = start.x();
  grid.y = start.y();
  stack(grid, box_distance, [this](GridRow& row) { lay_out(row); });
  fit_width(grid);
  const LineColumn& lines = *document_.structure_house()->list0().last();
  content_right_ = is_talk() ? lines.right() - lines.xdis : grid.right();
}

void CanvasLayout::lay_out(GridRow& row) {
  if (!row.to_lay_out.is_set()) return;
  double x = 0;
  for (const auto& cell : row.list0()) {
    lay_out(*cell);
    cell->x = x;
    x = next_x(*cell, box_distance);
  }
  fit_house_to_items(row);
  row.to_lay_out = {};
}

void CanvasLayout::lay_out(GridCell& cell) {
  if (!cell.to_lay_out.is_set()) return;
  stack(cell, strip_distance, [this](HouseStrip& strip) { lay_out(strip); });
  fit_width(cell);
}

void CanvasLayout::lay_out(HouseStrip& strip) {
  if (!strip.to_lay_out.is_set()) return;
  double x = 0;
  double tallest_name = 0;
  for (const HousePtr& house : strip.list0()) {
    lay_out(*house);
    house->x += x;
    x = next_x(*house, box_distance);
    tallest_name = std::max(tallest_name, house->name_line()->h);
  }
  for (const HousePtr& house : strip.list0()) house->y = tallest_name;
  strip.x = 0;
  stack_house_lines(strip);
  strip.to_lay_out = {};
}

// Leaves it at the left edge.
void CanvasLayout::lay_out(House& house) {
  const bool is_structure_house = &house == document_.structure_house().get();
  const double outside = is_structure_house ? first_column_dis : 0;  // part of the sheet
  if (!house.to_lay_out.is_set()) {
    house.x = outside;
    return;
  }
  CodeLine& name = *house.name_line();
  if (!is_talk()) measure(name);
  static_cast<Box&>(name).x = name_distance - outside;

  const int edge = house.code_indent();
  double column_x = first_column_dis - outside;
  double highest = INFINITY;
  for (const ColumnPtr& column : house.list0()) {
    lay_out_lines(*column, edge);
    column->x = column_x;
    column->y = std::nearbyint(column->shift());
    column_x = next_x(*column, column_distance);
    highest = std::min(highest, column->y);
  }
  // The columns may all have been moved down, but none can go up into the name.
  const double room_above = std::max(highest, 0.);
  house.y = room_above;
  house.xdis = room_right_of_lines;
  house.ydis = room_below_lines;
  layout_structure_house(house, first_column_dis - outside,
                         outside - name_distance - room_right_of_lines);
  house.x = outside;
  house.h += room_above;
  if (is_talk()) house.w = std::max(house.w, view_width_);
  house.to_lay_out = {};
}

void CanvasLayout::recreate_column_group_from_line(const LinePtr& line) {
  if (!line) return;
  document_.begin_column(line);
  lay_out();
}

void CanvasLayout::combine_column_by_pressmouse(const ColumnPtr& column) {
  if (!column) return;
  document_.join_column(column);
  lay_out();
}

void CanvasLayout::show_as_single_column_group(const HousePtr& house) {
  if (!house) return;
  while (house->list0().size() > 1) document_.join_column(house->list0()[1]);
  lay_out();
}

void CanvasLayout::show_as_multiple_column_groups(const HousePtr& house, double height,
                                                  const QStringList& structure_list) {
  if (!house || !house->upitem()) return;
  show_as_single_column_group(house);
  QList<LinePtr> starts = saved_column_starts(document_, *house, structure_list);
  if (starts.isEmpty()) starts = column_starts(*house->list0().first(), height);
  for (const LinePtr& line : starts) document_.begin_column(line);
  lay_out();
}

void CanvasLayout::update_item_lineY(const HousePtr& house) {
  if (!house) return;
  for (const ColumnPtr& column : house->list0()) {
    document_.shift_column(column, 0);
    column->needs_layout();
  }
  lay_out();
}

void CanvasLayout::move_columns(const QList<ColumnPtr>& columns, double dy) {
  for (const ColumnPtr& column : columns) {
    document_.shift_column(column, column->shift() + dy);
    column->needs_layout();
  }
  lay_out();
}
