#pragma once

#include <QPointer>

class CanvasCodeLineItem;
class CanvasScene;
class QKeyEvent;

// The Space key types blanks, and moves the canvas when the mouse is dragged while it is held. Then
// it was no text that the user wanted.
class HeldSpace {
 public:
  // Sees every key before the scene does. False for one that types nothing as it moves the canvas.
  bool press(CanvasScene* scene, const QKeyEvent& event);
  void release(const QKeyEvent& event);
  // The mouse takes hold of the canvas, and what the key has typed goes.
  void take_back(CanvasScene& scene);

 private:
  void remember(CanvasScene& scene);

  QPointer<CanvasCodeLineItem> item_;  // in edit then, with its text and selection
  QString text_;
  int anchor_ = 0;
  int position_ = 0;
  bool replaces_lines_ = false;  // text marked across lines gives way to the blank
  std::optional<int> steps_;     // on the undo stack before that
  bool moves_canvas_ = false;
  std::optional<quint64> released_at_;
};
