#pragma once

#include "canvas/document/canvas_boxes.h"

// Whole lines that the user has selected.
struct LineSelection {
  QList<LinePtr> selected_item_lines;
  bool in_duoxuan = false;     // a press adds a line
  bool is_difference = false;  // selected by a comparison, where a header can go alone

  void clear() { *this = {}; }
};
