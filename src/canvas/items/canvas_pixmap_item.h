#pragma once

#include "canvas/items/picture_item.h"

// A still picture in a line.
class CanvasPixmapItem : public PictureItem {
 public:
  explicit CanvasPixmapItem(const QString& path, const QString& name = {},
                            const QPixmap& picture = {})
      : PictureItem(path, name, picture) {}

  CanvasItemPtr copy() const override {
    return CanvasItemPtr(new CanvasPixmapItem(file_path, file_name, pixmap));
  }
  // Opaque everywhere.
  static QPixmap invert_colors(const QPixmap& pixmap);

 protected:
  void draw_picture(QPainter& painter) const override;

 private:
  void drawPixmapMethod(QPainter& painter) const;
};
