#pragma once

#include "canvas/document/py_file_store.h"

class CanvasScene;

// The way of a canvas to its file. The user is told when it fails, and asked before the change of
// another program is lost.
class SceneSaving : public QObject {
  Q_OBJECT
 public:
  explicit SceneSaving(CanvasScene& scene);
  ~SceneSaving() override;

  // Hands the text and the places of its houses to their writers, and waits for them if asked to.
  // False when the text is not on disk then.
  bool canvas_scene_to_py_complete(bool wait = true);
  // The same with the document's text at hand, without waiting.
  void write(const QString& text);
  // Asks for a name.
  void canvas_scene_to_another_py();
  bool save_python_file_for_canvas_scene();
  Result<> finish_writing();

 private:
  CanvasScene& scene_;
};
