#pragma once

#include "canvas/canvas_window.h"
class QPlainTextEdit;

// Shows the Python text of a canvas, to be read and copied.
class CanvasProgramWindow : public CanvasWindow {
  Q_OBJECT
 public:
  explicit CanvasProgramWindow(CanvasWidget* parent);

  // Shows the window, too.
  void setText(const QString& value);

 private:
  QPlainTextEdit* const edit_;
};
