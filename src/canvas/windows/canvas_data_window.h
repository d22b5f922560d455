#pragma once

#include "base/ordered_json.h"
#include "canvas/windows/canvas_window.h"

class QTextEdit;

// Shows the data of a canvas as text, and brings such data back onto the canvas.
class CanvasJsonWindow : public CanvasWindow {
  Q_OBJECT
 public:
  explicit CanvasJsonWindow(CanvasWidget* parent);

  void setText(const QString& value);

  // What canvas_scene_to_json() has written comes back, as an edit of this canvas. The layout finds
  // the places.
  void set_canvas_size(const Json& value);
  Result<> set_items(const Json& value);

 private:
  CanvasWidget* const canvas_widget_;
  QTextEdit* const edit_;
};
