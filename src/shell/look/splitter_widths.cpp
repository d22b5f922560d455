#include "shell/look/splitter_widths.h"

#include <QSplitter>

void SplitterWidths::adjust_widths(bool widen_right) {
  if (!now_widths_.isEmpty()) return ai_scene_width_recover();
  QList<int> widths = splitter_.sizes();
  if (widths.size() != 3) return;
  now_widths_ = widths;
  const int room = splitter_.width() - widths[widen_right ? 0 : 2];
  int& widened = widths[widen_right ? 2 : 0];
  widened = std::min(3 * widened, 1000);
  if (widened > room) widened = std::max(50, room - 100);
  widths[1] = std::max(0, room - widened);
  splitter_.setSizes(widths);
}

void SplitterWidths::ai_scene_width_recover() {
  if (!now_widths_.isEmpty()) splitter_.setSizes(std::exchange(now_widths_, {}));
}

void SplitterWidths::adjust_widths0() {
  const int width = splitter_.width();
  splitter_.setSizes({width / 5, width - width / 5 - width / 2, width / 2});
}
