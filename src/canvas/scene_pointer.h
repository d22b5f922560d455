#pragma once

#include <functional>

#include "canvas/scene_state.h"

class CanvasScene;
class QGraphicsSceneMouseEvent;

// What the mouse does on a canvas, before and beside the items. `toolkit` hands the event to the
// items.
class ScenePointer {
 public:
  using Toolkit = std::function<void()>;

  explicit ScenePointer(CanvasScene& scene) : scene_(scene) {}

  void press(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  void double_click(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  void move(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  void release(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);

 private:
  bool end_what_follows(const QGraphicsSceneMouseEvent& event);
  void note_press(const LinePtr& line, const QGraphicsSceneMouseEvent& event);
  LinePtr leave_other_line(LinePtr line, QGraphicsSceneMouseEvent& event);
  void without_scrolling(const Toolkit& handle_event);

  CanvasScene& scene_;
  bool handles_event_ = false;
};
