#include "canvas/items/canvas_pixmap_item.h"

#include <QPainter>

QPixmap CanvasPixmapItem::invert_colors(const QPixmap& pixmap) {
  // The first step gives a translucent pixel its full colour.
  QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
  image.convertTo(QImage::Format_RGB32);
  image.invertPixels();
  return QPixmap::fromImage(image);
}

void CanvasPixmapItem::draw_picture(QPainter& painter) const {
  if (effect.paint_method)
    drawPixmapMethod(painter);
  else
    PictureItem::draw_picture(painter);
}

// The part that the effect has opened, from the bottom.
void CanvasPixmapItem::drawPixmapMethod(QPainter& painter) const {
  const double top = h() - effect.current_height;
  const QRectF open(0, top, w(), effect.current_height);
  painter.drawPixmap(open, pixmap, open);
}
