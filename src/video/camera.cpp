/*
 * Works out where the camera's window stands, as a top-left corner in pixels. Each of the three
 * public functions computes a wished-for corner and passes it through within_picture.
 */
#include "video/camera.h"

#include <cmath>

namespace {

// Zero is applied last, so a window larger than the picture gets 0 and not a negative corner.
QPoint within_picture(QPointF corner, const PictureSizes& sizes) {
  const QSize room = sizes.picture - sizes.video;
  return {int(std::max(0.0, std::min<double>(corner.x(), room.width()))),
          int(std::max(0.0, std::min<double>(corner.y(), room.height())))};
}

}  // namespace

QPoint speaker_position(const PictureSizes& sizes, QPointF focus) {
  const QPointF centre(sizes.picture.width() * focus.x(), sizes.picture.height() * focus.y());
  return within_picture(centre - QPointF(sizes.video.width(), sizes.video.height()) / 2, sizes);
}

QPoint shaken_corner(const DialogueScene& scene, double film_time, const RenderJobParams& params,
                     const PictureSizes& sizes) {
  const double angle = film_time * params.shake_frequency;
  const QPointF shake(std::sin(angle), 0.5 * std::cos(0.7 * angle));
  return within_picture(scene.start_pos + params.shake_amplitude * shake, sizes);
}

QPoint panned_corner(QPoint start, QPoint end, int frame, int frame_count,
                     const PictureSizes& sizes) {
  // The last frame reaches 1: of 5 frames, frame 2 is at 2 / 4 = 0.5. A single frame stays at
  // `start`.
  const double progress = frame_count > 1 ? double(frame) / (frame_count - 1) : 0;
  return within_picture(start + progress * QPointF(end - start), sizes);
}
