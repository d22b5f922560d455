#include "canvas/marks/framed_number.h"

#include "canvas/drawing/code_painter.h"
#include "canvas/layout/box_search.h"
#include "canvas/scene_view.h"

FramedNumber::FramedNumber(int label, double text_end, double top, double height,
                           const SceneView& view)
    : number(label) {
  constexpr double gap = 10;
  constexpr double widest = 22;  // on the screen
  const double width = widest / std::min(1.0, view.transform().m11());
  const double x = std::min(text_end + gap, view.visible_scene_rect().right() - width);
  room = {x, top + text_drop, width, height};
  lies_over_text = x < text_end;
}

void FramedNumber::draw(QPainter& painter, CodePainter& code, QRgb color, QRgb frame_color) const {
  if (!room.intersects(code.reach())) return;
  const QString text = QString::number(number);
  const QPointF place = room.topLeft() + QPointF(4, -4);  // the middle of the row
  const QRectF frame = code.text_rect(place, text, CodeFont::Small).adjusted(-4, -1, 4, 1);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QColor(frame_color));
  painter.setBrush(lies_over_text ? QBrush(QColor(sheet_color)) : Qt::NoBrush);
  painter.drawRoundedRect(frame, 3, 3);
  code.add_text(place, text, color, CodeFont::Small);
}
