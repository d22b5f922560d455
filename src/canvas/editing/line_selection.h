#pragma once

#include "canvas/document/canvas_boxes.h"

// Whole lines that the user has selected.
struct LineSelection {
  QList<LinePtr> selected_item_lines;
  bool in_duoxuan = false;     // a press adds a line
  bool is_difference = false;  // selected by a comparison, where a header can go alone

  // The right button selects a line alone, so that its menu can show what it is for.
  bool has_only_pressed_line() const {
    return selected_item_lines.size() <= 1 && !in_duoxuan && !is_difference;
  }
  void clear() { *this = {}; }
};
