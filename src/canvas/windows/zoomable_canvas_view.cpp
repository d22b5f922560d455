#include "canvas/windows/zoomable_canvas_view.h"

#include <QScrollBar>
#include <QWheelEvent>
#include <cmath>

#include "canvas/canvas_scene.h"

void ZoomableCanvasView::jump_to_item_line(const LinePtr& line, bool toy) {
  CanvasScene* canvas = qobject_cast<CanvasScene*>(scene());
  if (canvas && line) jump_to_item(*canvas->items_of(line).first(), toy);
}

void ZoomableCanvasView::jump_to_item(CanvasItem& item, bool toy) {
  ensureVisible(&item.graphics());
  const QPoint place = mapFromScene(item.graphics().scenePos());
  horizontalScrollBar()->setValue(horizontalScrollBar()->value() + place.x());
  if (toy) verticalScrollBar()->setValue(verticalScrollBar()->value() + place.y());
}

void ZoomableCanvasView::center_on_item(const CanvasItem& item) { centerOn(&item.graphics()); }

void ZoomableCanvasView::set_item_to_view_center(CanvasItem& item) {
  item.setPos(mapToScene(viewport()->rect().center()) -
              item.graphics().boundingRect().center() * 10);
}

void ZoomableCanvasView::wheelEvent(QWheelEvent* event) {
  const int steps = wheel_steps_.take(*event);
  zoom_about(*this, event->position(), std::pow(steps > 0 ? 1.1 : 0.9, std::abs(steps)));
}
