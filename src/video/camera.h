#pragma once

#include "video/scene_plan.h"

// Corners of the camera's window, which never leaves the picture.

// When it looks at `focus`, a place in fractions of the picture.
QPoint speaker_position(const PictureSizes& sizes, QPointF focus);
// While somebody speaks. The shaking goes on through the whole film, whose time is in seconds.
QPoint shaken_corner(const DialogueScene& scene, double film_time, const RenderJobParams& params,
                     const PictureSizes& sizes);
// On the way from one speaker to the other, from frame 0 to the last one.
QPoint panned_corner(QPoint start, QPoint end, int frame, int frame_count,
                     const PictureSizes& sizes);
