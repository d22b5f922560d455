/*
 * Walks the tree of boxes on a canvas, upwards through upitem() and downwards through list0() or
 * member_at(), and changes nothing in it. A header exists as two lines: one at its place in the
 * file, whose house() is what it opens, and a name line, whose line_mapping() leads back. The way
 * from a house to the one around it goes through this pair, not through the boxes, since houses
 * stand side by side in the rows of the grid.
 */
#include "canvas/document/canvas_tree.h"

#include "base/list_tools.h"

HousePtr get_uphouse(const CodeLine& line) {
  if (line.kind() == CodeLine::Kind::Name) {
    const LinePtr header = line.line_mapping();
    return header ? get_uphouse(*header) : nullptr;
  }
  const BoxPtr column = line.upitem();
  return column ? std::static_pointer_cast<House>(column->upitem()) : nullptr;
}

HousePtr get_house_of_item(const CodeLine& line) {
  return line.kind() == CodeLine::Kind::Name ? line.house() : get_uphouse(line);
}

QList<HousePtr> get_houses_line_belongto(const CodeLine& line) {
  QList<HousePtr> houses;
  // For a line in a method this gives the method, its class and then the structure house. It ends
  // at a name line without a header, or at a header that stands in no column.
  for (HousePtr house = get_uphouse(line); house; house = get_uphouse(*house->name_line()))
    houses += house;
  return houses;
}

QList<HousePtr> get_houses_of_items(const QList<LinePtr>& lines) {
  QList<HousePtr> houses;
  for (const LinePtr& line : lines) append_unique_object(get_house_of_item(*line), houses);
  return houses;
}

HousePtr get_init_def_for_class(const House& house) {
  const LinePtr header = house.name_line()->line_mapping();
  if (!header || !header->text_find().startsWith(u"class")) return nullptr;
  HousePtr init;
  for (const ColumnPtr& column : house.list0()) {
    for (const LinePtr& line : column->list0()) {
      // No break here: a later "__init__" replaces an earlier one, as in Python. Functions nested
      // in methods aren't searched.
      if (line->house() && header_name(*line) == u"__init__") init = line->house();
    }
  }
  return init;
}

QString header_name(const CodeLine& header) {
  const QStringView text = header.text_find();
  const QList<PythonToken> tokens = tokenize_line(text, {}).tokens;
  // In "async def run" the name is token 2, in "def run" or "class Run" token 1.
  const PythonToken name = tokens.value(text.startsWith(u"async") ? 2 : 1);
  return text.sliced(name.start, name.end - name.start).toString();
}

LinePtr line_in_file(const LinePtr& line) {
  const LinePtr header = line->line_mapping();
  return header ? header : line;
}

LinePtr line_with_body(const LinePtr& line) {
  const HousePtr house = line->house();
  return house ? house->name_line() : line;
}

LinePtr get_another_name_line(const CodeLine& line) {
  if (line.kind() == CodeLine::Kind::Name) return line.line_mapping();
  const HousePtr house = line.house();
  return house ? house->name_line() : nullptr;
}

QList<LinePtr> lines_in_file_order(const House& house) {
  QList<LinePtr> lines;
  for (const ColumnPtr& column : house.list0()) {
    for (const LinePtr& line : column->list0()) {
      if (line->kind() == CodeLine::Kind::Placeholder) continue;
      lines += line;
      // The body follows its header directly, which is what makes this the order of the file.
      if (const HousePtr inner = line->house()) lines += lines_in_file_order(*inner);
    }
  }
  return lines;
}

LinePtr last_line_of(const House& house) {
  for (auto column = house.list0().crbegin(); column != house.list0().crend(); ++column) {
    for (auto line = (*column)->list0().crbegin(); line != (*column)->list0().crend(); ++line) {
      if ((*line)->kind() == CodeLine::Kind::Placeholder) continue;
      const HousePtr inner = (*line)->house();
      // The last line is a header here, so the file goes on in its house; if that is empty, the
      // call gives the header again.
      return inner ? last_line_of(*inner) : *line;
    }
  }
  return house.name_line()->line_mapping();
}

int get_end_lineno_of_house(const House& house) {
  const LinePtr last = last_line_of(house);
  return last ? last->codelineno_with_comment() : 0;
}

ColumnPtr column_below(const CodeLine& line) {
  const HousePtr house = line.house();
  return house ? house->list0().first() : std::static_pointer_cast<LineColumn>(line.upitem());
}

LinePtr outermost_line(BoxPtr box, int direction) {
  while (box && !std::dynamic_pointer_cast<CodeLine>(box)) {
    // In a house the name line has index -1 and the columns begin at 0. Forwards the walk
    // therefore enters a house by its name line, backwards by the last member before member_at()
    // gives null.
    int index = std::dynamic_pointer_cast<House>(box) ? -1 : 0;
    while (direction < 0 && box->member_at(index + 1)) ++index;
    box = box->member_at(index);
  }
  return std::static_pointer_cast<CodeLine>(box);
}

LinePtr neighbour_on_canvas(const CodeLine& line, int direction) {
  const Box* box = &line;
  BoxPtr up = box->upitem();
  BoxPtr next;
  while (up && !next) {
    // Climbs until a box has a neighbour on that side. From the last line of column 0 this is
    // column 1, from the last column the next house; at the edge of the grid it stays null.
    next = up->member_at(up->index_of(*box) + direction);
    box = up.get();
    up = box->upitem();
  }
  return outermost_line(next, direction);
}

std::shared_ptr<GridRow> get_row_of_house(const House& house) {
  BoxPtr box = house.upitem();
  while (box && !std::dynamic_pointer_cast<GridRow>(box)) box = box->upitem();
  return std::static_pointer_cast<GridRow>(box);
}

std::shared_ptr<GridRow> get_next_row_of_row(const GridRow& row) {
  const auto grid = std::static_pointer_cast<CanvasGrid>(row.upitem());
  return grid ? grid->list0().value(grid->index_of(row) + 1) : nullptr;
}

QList<int> rectcategory(const Box& box) {
  const BoxPtr up = box.upitem();
  if (!up) return box.last_place().address;
  QList<int> address = rectcategory(*up);
  address += up->index_of(box);
  return address;
}
