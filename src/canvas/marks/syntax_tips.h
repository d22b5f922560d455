#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// What a check of the code has to say about its lines.
class SyntaxTips {
 public:
  explicit SyntaxTips(CanvasScene& scene) : scene_(scene) {}

  QList<LinePtr> tip_info_lines;
  QList<LinePtr> err_info_lines;

  // Tells the user all of it.
  void show_tips_of_syntax() const;
  // The canvas gets another text.
  void forget_lines();

 private:
  CanvasScene& scene_;
};
