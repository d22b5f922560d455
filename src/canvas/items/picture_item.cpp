#include "canvas/items/picture_item.h"

#include <QFileInfo>
#include <QPainter>

#include "base/paths.h"
#include "base/python_text.h"
#include "base/python_value.h"
#include "canvas/drawing/painting.h"

QString picture_name(const QString& file_path) {
  return split_extension(QFileInfo(file_path).fileName()).first;
}

QImage read_picture_for_line(const QString& file_path) {
  constexpr int most_height = 100;
  const QImage image(file_path);
  return image.height() > most_height ? image.scaledToHeight(most_height, Qt::SmoothTransformation)
                                      : image;
}

PictureItem::PictureItem(const QString& path, const QString& name, const QPixmap& picture)
    : CanvasItem(Picture),
      file_path(path),
      file_name(name.isEmpty() ? picture_name(path) : name),
      pixmap(picture.isNull() ? QPixmap(path) : picture),
      size_(pixmap.size()) {
  setFlags(ItemIsFocusable);
  setZValue(-1);  // the text cursor before it can be reached
  effect.move_effect_flag = ItemEffect::Unfold;
}

ItemProperties PictureItem::output_property() {
  const QList<int> address = rectcategory();
  return {{"type", QString::number(item_type)},
          {"x", float_text(x())},
          {"y", float_text(y())},
          {"width", QString::number(w())},
          {"height", QString::number(h())},
          {"represent", toPlainText()},
          {"url", file_path},
          {"rectcategory", PythonValue::list({address.begin(), address.end()}).repr()}};
}

void PictureItem::highlight_itself(const QColor& color) {
  highlighted_ = true;
  set_color_ = color;
  update();
}

void PictureItem::dis_high_light_itself() {
  highlighted_ = false;
  update();
}

void PictureItem::set_color(const QColor& color) {
  color_ = color;
  update();
}

void PictureItem::draw_picture(QPainter& painter) const {
  painter.drawPixmap(QRect(QPoint(), size_), pixmap);
}

void PictureItem::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*) {
  painter->setRenderHint(QPainter::SmoothPixmapTransform);
  draw_picture(*painter);
  QColor glass = color_;
  glass.setAlphaF(color_.alphaF() / 2);
  fill_int_rect(*painter, 0, 0, w(), h(), glass);
  if (!highlighted_) return;
  fill_int_rect(*painter, 0, 0, w(), h(), set_color_.isValid() ? set_color_ : highlight_color);
}
