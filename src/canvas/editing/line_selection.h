#pragma once

#include "canvas/document/canvas_boxes.h"

// Whole lines that the user has selected.
struct LineSelection {
  QList<LinePtr> selected_item_lines;
  bool in_duoxuan = false;  // a press adds a line

  void clear() { *this = {}; }
};
