#pragma once

#include "canvas/document/canvas_boxes.h"
#include "canvas/marks/framed_number.h"

class CanvasScene;

// The numbers beside the lines in sight, by which they are chosen with the voice.
class LineLabels {
 public:
  explicit LineLabels(CanvasScene& scene) : scene_(scene) {}

  // After every scroll, zoom and layout.
  void renew();
  // Whether lines of this canvas are chosen by number now.
  bool are_shown() const;
  // Paints anew what differs from what was drawn last. `chosen` is the current line.
  void follow(const LinePtr& chosen);
  void draw(QPainter& painter, const QRectF& exposed, const LinePtr& chosen);

 private:
  struct Label {
    FramedNumber number;
    bool is_chosen;

    bool operator==(const Label&) const = default;
  };
  QList<Label> labels(const LinePtr& chosen) const;
  void update_where_different(const QList<Label>& labels, const QList<Label>& others);

  CanvasScene& scene_;
  QList<LinePtr> lines_;  // by label
  QList<Label> drawn_;
};
