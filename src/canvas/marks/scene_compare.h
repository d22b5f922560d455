#pragma once

#include <QStringList>

#include "canvas/document/canvas_boxes.h"

// The comparison of the file with another text. One difference is on show at a time.
class SceneCompare {
 public:
  bool in_compare_content = false;
  LinePtr compare_info_line;         // beside which the new lines are shown
  QStringList compare_lines;         // a heading, a line break and the new lines
  QList<LinePtr> replace_aim_lines;  // that they would replace

  // The canvas gets another text.
  void forget_lines() { *this = {}; }
};
