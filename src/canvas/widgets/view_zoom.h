#pragma once

#include <QGraphicsView>

class QWheelEvent;

constexpr double zoom_factor = 1.1;  // of one step

// Scales a view so that the point of the viewport keeps its place over the scene.
void zoom_about(QGraphicsView& view, const QPointF& point, double factor);

// Counts how far a wheel is turned. Touchpads send many small parts of a step.
class WheelSteps {
 public:
  // The steps that are full with this event, negative for zooming out.
  int take(const QWheelEvent& event);

 private:
  int turn_ = 0;  // since the last full step
};

// Counts zoom steps and refuses those beyond its limits.
class ZoomCounter {
 public:
  // False when the step is refused.
  bool step(bool zoom_in);

 private:
  double current_scale_ = 1;
};
