#include "browser/highlight_swatch.h"

#include <QGuiApplication>
#include <QPainter>

QIcon highlight_swatch(const QColor& mark_color) {
  const double pixel_ratio = qApp->devicePixelRatio();
  QPixmap picture(QSize(16, 16) * pixel_ratio);
  picture.setDevicePixelRatio(pixel_ratio);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QColor(mark_color == Qt::black ? "#acb7c4" : "#6a6e72"));
  painter.setBrush(mark_color);
  painter.drawRoundedRect(QRectF(1.5, 1.5, 13, 13), 3, 3);
  QIcon icon(picture);
  icon.addPixmap(picture, QIcon::Selected);  // or the selection would tint it
  return icon;
}

QColor keyword_mark_color(int score, int highest_score) {
  const double intensity = score == highest_score ? 1
                           : highest_score > 0    ? double(score) / highest_score
                                                  : 0;
  return QColor(255, int(std::clamp(std::floor(255 * (1 - intensity) + 0.5), 0.0, 255.0)), 0);
}
