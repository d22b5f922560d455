#include "canvas/items/line_places.h"

#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/items/line_items.h"
#include "canvas/layout/box_search.h"

double x_in_line(const CodeLine& line, int index) {
  const QStringView text = line.text_find();
  if (index < 0 || index > text.size()) index = int(text.size());
  const CodeMetrics& metrics = CodeMetrics::of();
  if (!LineItems::size_with_pictures(line)) return line.left() + metrics.x_of(text, index);
  double x = line.left();
  for (const CanvasItemPtr& item : find_record(line)->items) {
    const QString shown = item->toPlainText();
    if (index < shown.size()) {
      const bool is_code = item->item_type == CanvasItem::Code;
      return x + (is_code ? metrics.x_of(shown, index) : 0);
    }
    index -= int(shown.size());
    x += item->w();
  }
  return x;
}

QRectF box_of(const CodeLine& line, int start, int end, double margin) {
  QRectF box = row_of(line).adjusted(0, margin, 0, -margin);
  box.setLeft(x_in_line(line, start) - 2);
  box.setRight(x_in_line(line, end) + 2);
  return box;
}

const LineColumn& column_shown_below(const CodeLine& line) {
  return line.kind() == CodeLine::Kind::Name ? *line.house()->list0().first()
                                             : static_cast<LineColumn&>(*line.upitem());
}

double left_of_code_below(const CodeLine& line) {
  const LineColumn& column = column_shown_below(line);
  return column.left() - column.edge * CodeMetrics::of().advance();
}

bool is_on_canvas(const LinePtr& line) {
  const HousePtr house = line ? get_house_of_item(*line) : nullptr;
  return house && house->upitem();
}

LinePtr present_line(const LinePtr& line) {
  if (!line || is_on_canvas(line)) return line;
  const LinePtr other = get_another_name_line(*line);
  return is_on_canvas(other) ? other : nullptr;
}

bool can_be_edited(const LinePtr& line) { return line && line->codelineno_with_comment() != 0; }

LinePtr shared(CodeLine& line) {
  return std::static_pointer_cast<CodeLine>(line.shared_from_this());
}
