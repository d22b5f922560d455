#pragma once

#include <QGraphicsItem>

class CanvasItem;

// Small decorations for the items and lines of a canvas. They leave their pen with the painter.

// A dot left of the line and a stroke across it.
void draw_item_marker(QPainter& painter, const QRectF& line,
                      const QColor& color = QColor(255, 0, 0, 200));
// A red dashed frame.
void draw_item_outline(const CanvasItem& item, QPainter& painter);
// Two units within the line when `n` is 1 or -1.
void draw_item_outline(const QRectF& line, QPainter& painter, int n = -10);
void draw_item_side_bar(const CanvasItem& item, QPainter& painter);
QColor color_by_number(int color_num);

// False when they only touch. A rectangle of whole numbers ends with its last pixel, so it needs
// more than one in common.
template <typename Rect>
bool edge_rects_overlap(const Rect& rect1, const Rect& rect2) {
  return rect1.left() < rect2.right() && rect1.right() > rect2.left() &&
         rect1.top() < rect2.bottom() && rect1.bottom() > rect2.top();
}

// A black dashed frame that stays where it was made.
class DashedRectItem : public QGraphicsItem {
 public:
  DashedRectItem(double x, double y, double width, double height);

  QRectF boundingRect() const override { return rect_; }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;

 private:
  const QRect rect_;
};
