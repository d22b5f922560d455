#pragma once

#include <QPointer>

class CanvasCodeLineItem;
class CanvasScene;

// The Space key types blanks, and moves the canvas when the mouse is dragged while it is held. Then
// it was no text that the user wanted.
class HeldSpace {
 public:
  // Before the first blank is typed.
  void press(CanvasScene& scene);
  // Takes back what the key has typed. It types no more.
  void take_back(CanvasScene& scene);
  bool moves_canvas() const { return moves_canvas_; }

 private:
  QPointer<CanvasCodeLineItem> item_;  // in edit then, with its text and selection
  QString text_;
  int anchor_ = 0;
  int position_ = 0;
  std::optional<int> steps_;  // on the undo stack, when marked text gives way to the blank
  bool moves_canvas_ = false;
};
