#pragma once

#include <QMovie>

#include "canvas/items/picture_item.h"

// A picture in a line that moves when its file is a GIF.
class CanvasAnimatedImageItem : public PictureItem {
 public:
  // A given picture counts for other files only.
  explicit CanvasAnimatedImageItem(const QString& path, const QString& name = {},
                                   const QPixmap& picture = {});

  CanvasItemPtr copy() const override;
  // Shows the next frame.
  void update_gif_timer();

 private:
  std::unique_ptr<QMovie> movie_;  // of a GIF with at least one frame
  QTimer update_timer_;
};

bool is_gif(const QString& file_path);
