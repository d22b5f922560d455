#pragma once

#include <QList>

class QSplitter;

// Gives one of the outer panes of a splitter with three of them more room for a while.
class SplitterWidths {
 public:
  explicit SplitterWidths(QSplitter& splitter) : splitter_(splitter) {}

  // Three times as wide, as far as the middle pane can give. The next call takes it back.
  void adjust_widths(bool widen_right = true);
  void ai_scene_width_recover();

  // A fifth for the left pane, half for the right one.
  void adjust_widths0();

 private:
  QSplitter& splitter_;
  QList<int> now_widths_;  // from before; empty while no pane is widened
};
