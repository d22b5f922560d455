#include "canvas/marks/scene_painter.h"

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/marks/conversation_painter.h"
#include "canvas/marks/scene_marks.h"

namespace {

constexpr double corner = 5;
constexpr double edge_width = 3;
constexpr int name_height = 11;  // on the screen, where code is too small to be read

const HouseColors& colors_of(const House& house) {
  if (house.indent() < 0) return file_colors;
  return house.name_line()->text_find().startsWith(u"class") ? class_colors : function_colors;
}

void draw_sheet(QPainter& painter, const House& house, const QRectF& exposed,
                const CanvasHostState& modes) {
  const QRectF sheet = sheet_of(house);
  const HouseColors& colors = colors_of(house);
  QRectF band = row_of(*house.name_line());
  painter.setPen(modes.always_show_function_border ? QPen(QColor(edge_color)) : Qt::NoPen);
  painter.setBrush(QColor(sheet_color));
  const QRectF rows =
      sheet & QRectF(sheet.left(), exposed.top() - 1, sheet.width(), exposed.height() + 2);
  const bool is_between_corners =
      sheet.top() + corner < rows.top() && rows.bottom() < sheet.bottom() - corner;
  if (is_between_corners && !modes.always_show_function_border)
    painter.fillRect(rows, QColor(sheet_color));  // takes less time
  else
    painter.drawRoundedRect(sheet, corner, corner);
  if (modes.always_show_function_name_background) painter.fillRect(band, QColor(colors.band));
  band.setWidth(edge_width);
  painter.fillRect(band, QColor(colors.edge));
}

// The line that stands for a house in the enclosing one has the tint of the house's band.
void draw_header_ground(QPainter& painter, const CodeLine& line, const House& house) {
  constexpr double margin = 5;
  const QRectF ground(line.left() - margin, line.top() + text_drop, line.w + 2 * margin, line.h);
  painter.fillRect(ground, QColor(colors_of(house).band));
  painter.fillRect(QRectF(ground.topLeft(), QSizeF(2, line.h)), QColor(colors_of(house).edge));
}

// Items draw their text themselves as long as it can be read.
void add_line(CodePainter& code, const CodeLine& line) {
  const bool is_name = line.kind() == CodeLine::Kind::Name;
  if (code.shows_bars() ? is_name : LineItems::has_items(line)) return;
  if (line.codelineno_with_comment() == 0)
    return code.add_text({line.left(), line.top()}, line.text_find(), strong_text_color);
  if (!LineItems::size_with_pictures(line))
    return code.add_code({line.left(), line.top()}, line.text_find(), line.lexer_state());
  for (const CanvasItemPtr& item : find_record(line)->items) {
    if (item->item_type == CanvasItem::Code)
      code.add_code({item->x_with_offset(), line.top()}, item->toPlainText(), line.lexer_state());
  }
}

// On a plate of its own, at a size that can be read at every scale.
void draw_small_name(QPainter& painter, const House& house, const QTransform& to_device) {
  constexpr double lowest_house = 20;
  const QRectF sheet = to_device.mapRect(sheet_of(house));
  if (sheet.height() < lowest_house) return;
  const QString name = house.indent() < 0 ? house.name_line()->text_find().toString()
                                          : header_name(*house.name_line());
  const int width = painter.fontMetrics().horizontalAdvance(name);
  const QRectF plate(sheet.topLeft(), QSizeF(width + 12, name_height + 3));
  painter.fillRect(plate, QColor(colors_of(house).band));
  painter.fillRect(QRectF(sheet.topLeft(), QSizeF(2, plate.height())),
                   QColor(colors_of(house).edge));
  painter.setPen(QColor(strong_text_color));
  painter.drawText(plate.adjusted(6, 0, 0, 0), Qt::AlignVCenter, name);
}

}  // namespace

void ScenePainter::draw(QPainter& painter, const QRectF& exposed) {
  painter.fillRect(exposed, QColor(desk_color));
  if (!scene_.draw_whole_grid) return;
  if (scene_.kind() == CanvasKind::AiArea) return draw_conversation(scene_, painter, exposed);
  const CanvasGrid& grid = *scene_.document().canvas_whole_grid();
  for (const House* house : houses_in(grid, exposed))
    draw_sheet(painter, *house, exposed, scene_.main_window().state);

  CodePainter code(painter, exposed);
  const QList<CodeLine*> lines = lines_in(grid, code.reach());
  scene_.marks().draw_rows(painter, lines);
  for (const CodeLine* line : lines) {
    const HousePtr house = line->kind() == CodeLine::Kind::Name ? nullptr : line->house();
    if (house) draw_header_ground(painter, *line, *house);
  }
  scene_.marks().draw_under(painter, code, lines);
  for (const CodeLine* line : lines) add_line(code, *line);
  code.draw();
  if (code.shows_bars()) draw_small_names(painter, exposed);
}

void ScenePainter::draw_small_names(QPainter& painter, const QRectF& exposed) {
  const QTransform to_device = painter.worldTransform();
  // A name can be wider than its house.
  const double reach = 300 / to_device.m11();
  painter.save();
  painter.resetTransform();
  QFont font = painter.font();
  font.setPixelSize(name_height);
  painter.setFont(font);
  const CanvasGrid& grid = *scene_.document().canvas_whole_grid();
  for (const House* house : houses_in(grid, exposed.adjusted(-reach, -reach / 15, 0, 0)))
    draw_small_name(painter, *house, to_device);
  painter.restore();
}
