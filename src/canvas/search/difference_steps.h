#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasWidget;
class QGraphicsSceneMouseEvent;
class QKeyEvent;
class SceneCompare;

// Leads the user through the differences of a compared canvas. While they are shown, Control+Enter
// accepts the one on show, wherever in the canvas the keyboard is, or in another window on it.
class DifferenceSteps : public QObject {
  Q_OBJECT
 public:
  explicit DifferenceSteps(CanvasWidget& canvas);

  // The first one is only looked at: the user's place in the code is still where he was before.
  void show_first();
  void go(int direction);
  void accept();
  void accept_all();

  // Typing goes on where the steps have led, unless the user has turned away from there. False when
  // they have led nowhere.
  bool enter_place();
  void forget_place() { place_.reset(); }

 signals:
  void accepted();

 protected:
  bool eventFilter(QObject* scene, QEvent* event) override;

 private:
  struct Place {
    LinePtr line;
    int number = 0;  // where the next one stands when the line is gone
  };

  bool take_key(const QKeyEvent& key);
  bool take_press(QGraphicsSceneMouseEvent& press);
  void accept_by_key();
  void accept_by(void (SceneCompare::*operation)());
  void note_place();

  CanvasWidget& canvas_;
  SceneCompare& compare_;
  std::optional<Place> place_;
  bool has_accepted_last_ = false;  // by the key, and no other one was pressed since
};
