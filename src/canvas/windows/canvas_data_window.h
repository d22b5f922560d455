#pragma once

#include "base/ordered_json.h"
#include "canvas/editing/undo_state.h"
#include "canvas/windows/canvas_window.h"

class QTextEdit;

// Shows the data of a canvas as text. It also puts lines back and takes them out for undo; the
// caller has the canvas laid out.
class CanvasJsonWindow : public CanvasWindow {
  Q_OBJECT
 public:
  explicit CanvasJsonWindow(CanvasWidget* parent);

  void setText(const QString& value);

  // What canvas_scene_to_json() has written comes back, as an edit of this canvas. The layout finds
  // the places.
  void set_canvas_size(const Json& value);
  Result<> set_items(const Json& value);

  void recover_canvas_items_from_undo(const UndoState& state);
  void del_canvas_items_from_undo(const UndoState& state);
  void set_indent_and_x_for_lines(const UndoState& state);

 private:
  CanvasWidget* const canvas_widget_;
  QTextEdit* const edit_;
};
