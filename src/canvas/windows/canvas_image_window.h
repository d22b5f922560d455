#pragma once

#include "canvas/windows/canvas_window.h"
class QListWidget;

// Shows the pictures that can stand for names on a canvas, each with the name of its file.
class CanvasImageWindow : public CanvasWindow {
  Q_OBJECT
 public:
  explicit CanvasImageWindow(CanvasWidget* parent);

  // Those that the picture folder has for the names in the present text.
  void show_pictures();

 private:
  CanvasWidget& canvas_;
  QListWidget* const list_;
};
