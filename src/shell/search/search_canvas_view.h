#pragma once

#include "canvas/document/canvas_boxes.h"
#include "canvas/scene_view.h"

class CanvasItem;

// A second view of a canvas, in a window of its own.
class SearchCanvasView : public SceneView {
  Q_OBJECT
 public:
  explicit SearchCanvasView(QWidget* parent = nullptr);

  enum class Aim { InSight, LeftEdge, TopLeftCorner };
  // Shows the canvas with the line in sight, or at an edge of the view, and marks the line.
  void jump_to_item_line(CanvasScene& scene, const LinePtr& line, Aim aim = Aim::InSight);
  // Of the canvas that the view shows already.
  void jump_to_item_line(const CanvasItem& item, Aim aim = Aim::InSight);
  void jump_to_item(const CanvasItem& item, Aim aim = Aim::InSight);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void scroll_by_wheel(QWheelEvent* event) override;

 private:
  void bring_into_sight(const QRectF& place, Aim aim);
};
