#include "shell/look/code_width.h"

#include <QMainWindow>
#include <QScreen>

void keep_width_for_code(QMainWindow& window, int code_width, int pane_width) {
  constexpr int enough = 500;
  if (!window.isVisible() || window.isMaximized() || window.isFullScreen()) return;
  const QRect screen = window.screen()->availableGeometry();
  const int missing = std::min(enough - (code_width - pane_width), pane_width);
  const int growth = std::min(missing, screen.width() - window.frameGeometry().width());
  if (growth <= 0) return;
  window.resize(window.width() + growth, window.height());
  const int beyond_edge = window.frameGeometry().right() - screen.right();
  if (beyond_edge > 0) window.move(std::max(screen.left(), window.x() - beyond_edge), window.y());
}
