#pragma once

#include <QGraphicsView>

#include "canvas/document/canvas_boxes.h"
#include "canvas/widgets/view_zoom.h"

class CanvasItem;

// A view in which a canvas is only watched, as during the playback of a block.
class ZoomableCanvasView : public QGraphicsView {
  Q_OBJECT
 public:
  ZoomableCanvasView() = default;

  // Scrolls until the item, or the first one of a line, stands at the left edge, with `toy` at the
  // top edge, too.
  void jump_to_item_line(const LinePtr& line, bool toy = true);
  void jump_to_item_line(CanvasItem& item, bool toy = true) { jump_to_item(item, toy); }
  void jump_to_item(CanvasItem& item, bool toy = true);

  void scale_twice() { scale(2, 2); }
  void center_on_item(const CanvasItem& item);
  void show_item(const QList<CanvasItem*>& items, int index) { center_on_item(*items[index]); }
  // Moves an item that is shown at ten times its size into the middle.
  void set_item_to_view_center(CanvasItem& item);

 protected:
  void wheelEvent(QWheelEvent* event) override;

 private:
  WheelSteps wheel_steps_;
};
