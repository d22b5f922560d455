#pragma once

#include "canvas/scene_state.h"

class CanvasScene;

// Finds text on a canvas.
class SceneSearch {
 public:
  explicit SceneSearch(CanvasScene& scene) : scene_(scene) {}

  // Marks the other places of the name at the text cursor.
  void show_same_text_at_cursor();

 private:
  CanvasScene& scene_;
};
