#include "canvas/items/item_painting.h"

#include <QPainter>

#include "base/geometry.h"
#include "canvas/drawing/painting.h"
#include "canvas/items/canvas_item.h"

namespace {

void draw_frame(QPainter& painter, const QRectF& frame) {
  painter.setPen(QPen(Qt::red, 1, Qt::DashLine));
  painter.drawRect(make_int_rect(frame.x(), frame.y(), frame.width(), frame.height()));
}

}  // namespace

void draw_item_marker(QPainter& painter, const QRectF& line, const QColor& color) {
  painter.setRenderHint(QPainter::Antialiasing);
  const QBrush brush = painter.brush();
  painter.setBrush(color);
  const double radius = line.height() / 3;
  painter.drawEllipse(make_int_rect(line.x() - 2 * radius, line.y() + 5, 2 * radius, 2 * radius));
  painter.drawLine(make_int_line(line.left(), line.top(), line.right(), line.bottom()));
  painter.setBrush(brush);
}

void draw_item_outline(const CanvasItem& item, QPainter& painter) {
  const int drop = item.item_type == CanvasItem::Code ? 4 : 3;
  draw_frame(painter, {item.x_with_offset(), item.graphics().y() + drop, double(item.w()),
                       double(item.h() - drop)});
}

void draw_item_outline(const QRectF& line, QPainter& painter, int n) {
  draw_frame(painter, std::abs(n) == 1 ? line.adjusted(2, 2, -2, -2) : line);
}

void draw_item_side_bar(const CanvasItem& item, QPainter& painter) {
  const QColor amber(255, 200, 0);
  painter.setPen(amber);
  painter.setBrush(amber);
  fill_int_rect(painter, item.graphics().x(), item.graphics().y(), 7, item.h(), amber);
}

QColor color_by_number(int color_num) {
  switch (color_num) {
    case 0:
      return {155, 0, 255};
    case 1:
      return {50, 95, 175, 185};
    case 2:
      return {50, 95, 125, 185};
    case 3:
      return {10, 75, 25};
  }
  return {50, 45, 20};
}

DashedRectItem::DashedRectItem(double x, double y, double width, double height)
    : rect_(make_int_rect(x, y, width, height)) {}

void DashedRectItem::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) {
  painter->setPen(Qt::DashLine);
  painter->drawRect(rect_);
}
