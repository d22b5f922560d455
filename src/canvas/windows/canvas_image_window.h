#pragma once

#include "canvas/windows/canvas_window.h"
class QListWidget;

// Shows the pictures that are recorded for a Python file, each with its name.
class CanvasImageWindow : public CanvasWindow {
  Q_OBJECT
 public:
  explicit CanvasImageWindow(CanvasWidget* parent);

  // The file holds a JSON list of picture files, which can lie beside it. Without it there are no
  // pictures.
  void load_images_from_file(const QString& path);

 private:
  QListWidget* const list_;
  const QString nothing_;  // what it says without pictures
};
