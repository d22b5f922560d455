#pragma once

#include "canvas/items/canvas_item.h"

// An item of a given size, so that a test does not depend on fonts. Code begins 4 right of its
// place.
class BoxItem : public QGraphicsRectItem, public CanvasItem {
 public:
  BoxItem(CanvasItem::Type type, const QRectF& place)
      : QGraphicsRectItem(0, 0, place.width(), place.height()), CanvasItem(type) {
    CanvasItem::setPos(place.topLeft());
  }
  QGraphicsItem& graphics() override { return *this; }
  int w() const override { return int(rect().width()); }
  int h() const override { return int(rect().height()); }
  double x_with_offset() const override { return x() + (item_type == Code ? 4 : 0); }
  QString toPlainText() const override { return {}; }
  ItemProperties output_property() override { return {}; }
  void highlight_itself(const QColor& = {}) override {}
  void dis_high_light_itself() override {}
  void release() override { delete this; }
};

// 4 x 3 pixels, red and then blue, again and again.
inline QByteArray moving_gif() {
  return QByteArray::fromHex(
      "47494638396104000300800000ff00000000ff21ff0b4e45545343415045322e30030100000021f904040100"
      "00002c000000000400030000020a044110044110044110050021f90404010000002c00000000040003000002"
      "0a0cc3300cc3300cc33005003b");
}
