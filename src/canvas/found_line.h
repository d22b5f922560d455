#pragma once

#include <QPointer>

#include "base/result.h"
#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// A line that somebody has found or edited, as it was then. The line and its canvas may be gone.
struct FoundLine {
  QPointer<CanvasScene> scene;
  std::weak_ptr<CodeLine> line;
  QString title;  // of the canvas
  int level = 0;  // how far it is indented in a list
};

FoundLine found_line(CanvasScene& scene, const LinePtr& line);
// Where it stands now, or what the user is told.
Result<LinePtr> line_on_canvas(const FoundLine& found);
