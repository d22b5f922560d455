#pragma once

#include <QRectF>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;
class QPainter;

// The numbers beside the lines in sight, by which they are chosen with the voice.
class LineLabels {
 public:
  explicit LineLabels(CanvasScene& scene) : scene_(scene) {}

  // After every scroll, zoom and layout.
  void renew();
  void draw(QPainter& painter, const QRectF& exposed) const;

 private:
  struct Label {
    int number = 0;
    QRectF room;
    bool lies_over_text = false;

    bool operator==(const Label&) const = default;
  };
  QList<Label> labels() const;
  void update_where_different(const QList<Label>& labels, const QList<Label>& others);

  CanvasScene& scene_;
  QList<LinePtr> lines_;  // by label
  QList<Label> shown_;
};
