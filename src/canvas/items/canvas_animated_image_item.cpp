#include "canvas/items/canvas_animated_image_item.h"

bool is_gif(const QString& file_path) {
  return file_path.endsWith(QStringLiteral(".gif"), Qt::CaseInsensitive);
}

CanvasAnimatedImageItem::CanvasAnimatedImageItem(const QString& path, const QString& name,
                                                 const QPixmap& picture)
    : PictureItem(path, name,
                  is_gif(path) ? QPixmap::fromImage(read_picture_for_line(path)) : picture) {
  if (!is_gif(path) || pixmap.isNull()) return;
  movie_ = std::make_unique<QMovie>(path);
  movie_->setScaledSize(pixmap.size());
  movie_->jumpToFrame(0);
  QObject::connect(&update_timer_, &QTimer::timeout, &update_timer_,
                   [this] { update_gif_timer(); });
  update_timer_.start(100);
}

CanvasItemPtr CanvasAnimatedImageItem::copy() const {
  return CanvasItemPtr(new CanvasAnimatedImageItem(file_path, file_name, pixmap));
}

void CanvasAnimatedImageItem::update_gif_timer() {
  if (!movie_) return;
  movie_->jumpToNextFrame();
  if (movie_->currentPixmap().isNull()) return;  // damaged from here on
  pixmap = movie_->currentPixmap();
  update();
}
