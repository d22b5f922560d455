#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasRegistry;

// Brings a line into sight and marks it, on whichever canvas it is. A house has its name line for
// this.
void jump_and_show_line(CanvasRegistry& registry, const LinePtr& item_line);

struct FoundDefinition {
  LinePtr name_line;
  QString window_title;

  bool operator==(const FoundDefinition&) const = default;
};
// The functions and classes of a name that are open, hidden canvases included.
QList<FoundDefinition> search_all_canvas_scenes_for_func_created(const CanvasRegistry& registry,
                                                                 const QString& name);
