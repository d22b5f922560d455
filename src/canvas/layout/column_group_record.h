#pragma once

#include "base/list_tools.h"
#include "canvas/document/canvas_boxes.h"

// A house as one list: its name line at -1, then its columns. Lower indices count from the end, and
// those outside throw std::out_of_range.
struct ColumnGroupRecord {
  const House& object;

  BoxPtr operator[](int index) const {
    if (index == -1) return object.name_line();
    return object.list0()[place_of_index(index, object.list0().size())];
  }
};
