#include "video/picture_tools.h"

Result<QImage> read_picture(const QString& path) { return QImage(path); }
QImage with_even_size(const QImage& picture) { return picture; }
QImage resize_lanczos(const QImage& picture, QSize size, const StopFlag&) {
  return picture.scaled(size);
}
QString find_cjk_font() { return {}; }
