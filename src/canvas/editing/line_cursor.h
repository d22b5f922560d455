#pragma once

#include "canvas/document/canvas_boxes.h"

// A place in the text of a line.
struct LineCursor {
  LinePtr line;
  int index = 0;

  bool operator==(const LineCursor&) const = default;
};
