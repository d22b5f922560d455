#pragma once

#include <QObject>

#include "canvas/document/canvas_boxes.h"

class CanvasScene;
class LineJumpWindow;

// The small windows that each show one place of a canvas beside the canvas itself.
class LineJumpWindows : public QObject {
  Q_OBJECT
 public:
  ~LineJumpWindows() override { close_all(); }

  // Shows the block of a line; without a line, the one edited last.
  void show_subwindow(CanvasScene& scene, const LinePtr& line);
  void close_all();

 private:
  LineJumpWindow& create_view_for_subwindow(CanvasScene& scene);
  // `scene` is what the window has shown; none when it is gone.
  void view_subWindows_remove_window(const LineJumpWindow* window, CanvasScene* scene);

  QList<LineJumpWindow*> view_subWindows_;  // the open ones
};
