#include "canvas/drawing/painting.h"

#include <QPainter>

#include "base/geometry.h"

void fill_int_rect(QPainter& painter, double x, double y, double width, double height,
                   const QColor& color) {
  painter.fillRect(make_int_rect(x, y, width, height), color);
}

double at_least(double length, const QPainter& painter) {
  return length / std::min(1.0, painter.worldTransform().m11());
}
