#pragma once

#include <optional>

#include "canvas/windows/canvas_window.h"

class QTextEdit;

// Shows the Python text of a canvas, to be read, searched and copied. The canvas can be made anew
// from it, as it was when it was shown.
class CanvasProgramWindow : public CanvasWindow {
  Q_OBJECT
 public:
  explicit CanvasProgramWindow(CanvasWidget* parent);

  // Shows the window, too.
  void setText(const QString& value);
  // Asks first, because this can't be undone.
  void create_canvas_scene_content_from_py();

 private:
  CanvasProgramWindow(CanvasWidget* parent, QTextEdit* edit);
  void renew_canvas();

  CanvasWidget* const widget_;
  QTextEdit* const edit_;
  std::optional<QString> text_;  // the view gives back a blank for a no-break space
};
