#pragma once

#include <QTimer>

#include "canvas/scene_state.h"

class CanvasScene;

// Finds text on a canvas.
class SceneSearch {
 public:
  explicit SceneSearch(CanvasScene& scene);

  // Marks the other places of the name at the text cursor, as soon as there is time. Without a line
  // in edit the marks go.
  void show_same_text_at_cursor() { same_text_timer_.start(); }

 private:
  void mark_same_text();

  CanvasScene& scene_;
  QTimer same_text_timer_;
};
