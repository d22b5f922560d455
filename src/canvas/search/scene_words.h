#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasDocument;
class CanvasScene;
class QGraphicsSceneHelpEvent;

// What the names in a file tell: words to offer, and how much its functions are used.
class SceneWords {
 public:
  explicit SceneWords(CanvasScene& scene) : scene_(scene) {}

  // Sorts the names by their kinds, in the background. Does nothing when the text is still the
  // same.
  void collect_classfied_words_of_onefile_to_complete();
  // Over the name of a function or class. False elsewhere.
  bool show_tip(QGraphicsSceneHelpEvent& event) const;

 private:
  CanvasScene& scene_;
  QString text_;  // looked at last
};

// The lines that call a function or class of this name, and how many they are.
QList<LinePtr> lines_that_use(const CanvasDocument& document, const QString& name);
int calculate_users_num_of_func(const CanvasDocument& document, const QString& name);
