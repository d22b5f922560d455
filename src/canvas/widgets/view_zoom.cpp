#include "canvas/widgets/view_zoom.h"

#include <QScrollBar>
#include <QWheelEvent>

void zoom_about(QGraphicsView& view, const QPointF& point, double factor) {
  const QPointF anchor = view.viewportTransform().inverted().map(point);
  view.scale(factor, factor);
  // Rounded, since cutting would let the point slip the same way at each step.
  const QPoint place = (view.transform().map(anchor) - point).toPoint();
  view.horizontalScrollBar()->setValue(place.x());
  view.verticalScrollBar()->setValue(place.y());
}

int WheelSteps::take(const QWheelEvent& event) {
  const QPoint turn = event.angleDelta();
  turn_ += turn.y() ? turn.y() : turn.x();  // some systems turn it sideways with Shift
  const int steps = turn_ / QWheelEvent::DefaultDeltasPerStep;
  turn_ %= QWheelEvent::DefaultDeltasPerStep;
  return steps;
}

bool ZoomCounter::step(bool zoom_in) {
  const double wanted = current_scale_ + (zoom_in ? 0.1 : -0.1);
  current_scale_ = std::clamp(wanted, -2.0, 5.0);
  return current_scale_ == wanted;
}
