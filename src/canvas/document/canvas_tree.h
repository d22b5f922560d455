#pragma once

#include "canvas/document/canvas_boxes.h"

// Who holds whom on a canvas. Whatever has left the canvas, or was never on it, has no box, house
// or column around it.

// The house that holds a line; for a name line the one that holds its header.
HousePtr get_uphouse(const CodeLine& line);
// The same, but for a name line the house that it opens.
HousePtr get_house_of_item(const CodeLine& line);
// All houses around a line, from the innermost to the structure house.
QList<HousePtr> get_houses_line_belongto(const CodeLine& line);
QList<HousePtr> get_houses_of_items(const QList<LinePtr>& lines);
// Of a class the house of its last "__init__".
HousePtr get_init_def_for_class(const House& house);
// The name of a function or class, from either line of its header.
QString header_name(const CodeLine& header);
// Of a name line the header at its place in the file, of all others the line itself.
LinePtr line_in_file(const LinePtr& line);
// Of a header the name line, which stands with the body, of all others the line itself.
LinePtr line_with_body(const LinePtr& line);
// The other line of the same header.
LinePtr get_another_name_line(const CodeLine& line);
// The lines of a house and of those in it, in the order of the file, without placeholders.
QList<LinePtr> lines_in_file_order(const House& house);
// The last line that the file has in a house; the header when there is none.
LinePtr last_line_of(const House& house);
int get_end_lineno_of_house(const House& house);
// In which the next line of the file can stand: below a header that is in its house.
ColumnPtr column_below(const CodeLine& line);

// The first line that the canvas shows in a box, or with -1 the last one.
LinePtr outermost_line(BoxPtr box, int direction);
// The next line on the canvas, or with -1 the one before: through the columns of a house, then on
// to the next house, which begins with its name line.
LinePtr neighbour_on_canvas(const CodeLine& line, int direction);

std::shared_ptr<GridRow> get_row_of_house(const House& house);
std::shared_ptr<GridRow> get_next_row_of_row(const GridRow& row);

// The address of a box: its place in each box around it, from the grid down. What has left the
// canvas keeps its last one.
QList<int> rectcategory(const Box& box);
