#pragma once

#include <QPixmap>

#include "canvas/items/canvas_item.h"

// A picture that stands in a line of code for its name. One that can't be read has no size and
// shows nothing.
class PictureItem : public QGraphicsItem, public CanvasItem {
 public:
  const QString file_path;
  const QString file_name;  // by default that of the file, without folder and extension
  QPixmap pixmap;           // what it shows now
  int posindex = -1;        // where its name stands in the line's text, -1 before it was put there
  QColor highlight_color{204, 204, 204, 150};

  virtual CanvasItemPtr copy() const = 0;

  using CanvasItem::graphics;
  using CanvasItem::moveBy;
  using CanvasItem::setPos;
  QGraphicsItem& graphics() override { return *this; }
  int w() const override { return size_.width(); }
  int h() const override { return size_.height(); }
  QString toPlainText() const override { return file_name; }
  int real_len() const { return toPlainText().size(); }
  // The edge of the picture at a text cursor that stands before it (0) or behind it, from the
  // item's place; and in the scene, where only 1 is behind it.
  double get_character_pos_x_left(int index) const { return index == 0 ? 0 : w(); }
  double get_char_position(int index) const { return x() + (index == 1 ? w() : 0); }
  ItemProperties output_property() override;
  void highlight_itself(const QColor& color = {}) override;
  void dis_high_light_itself() override;
  // As if seen through glass of this colour.
  void set_color(const QColor& color);
  QColor color() const { return color_; }
  void release() override { delete this; }

  QRectF boundingRect() const override { return QRectF(QPointF(), size_); }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;

 protected:
  // Without a picture, that of the file.
  PictureItem(const QString& path, const QString& name, const QPixmap& picture);
  virtual void draw_picture(QPainter& painter) const;

 private:
  QSize size_;
  QColor color_ = Qt::transparent;
  bool highlighted_ = false;
  QColor set_color_;
};

// What a picture file is called in code.
QString picture_name(const QString& file_path);
// Smaller when it is high, for a line gets as high as its pictures.
QImage read_picture_for_line(const QString& file_path);
