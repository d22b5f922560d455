#pragma once

#include <QRectF>

class CanvasScene;
class QPainter;

// Paints the document of a canvas: houses, their names, and all lines that have no item.
class ScenePainter {
 public:
  explicit ScenePainter(CanvasScene& scene) : scene_(scene) {}

  void draw(QPainter& painter, const QRectF& exposed);

 private:
  void draw_small_names(QPainter& painter, const QRectF& exposed);

  CanvasScene& scene_;
};
