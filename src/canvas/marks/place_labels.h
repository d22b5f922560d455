#pragma once

#include <QRectF>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;
class QPainter;

// The places in a line that spoken numbers choose, as indexes of its text: the ends of its
// identifiers and of what stands between them, but not the end of the line. The first one has the
// number 71. In a very long line they are all near its beginning.
constexpr int first_place_label = 71;
QList<int> cursors_split_line_poses(const CodeLine& line);
// The line that shows these numbers, or none.
LinePtr line_with_places(CanvasScene& scene);

// The numbers of these places, between the line with the cursor and the one above.
class PlaceLabels {
 public:
  explicit PlaceLabels(CanvasScene& scene) : scene_(scene) {}

  // Paints them anew where they reach out of the row: the text or the line of the cursor may be
  // another one.
  void follow();
  void draw(QPainter& painter, const QRectF& exposed);

 private:
  CanvasScene& scene_;
  QRectF drawn_;
};
