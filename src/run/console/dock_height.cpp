#include "run/console/dock_height.h"

#include <QLayout>
#include <QMainWindow>
#include <QScreen>
#include <QTabBar>

void set_dock_height(QDockWidget& dock, int height) {
  if (dock.isFloating()) return dock.resize(dock.width(), height);
  auto* main_window = qobject_cast<QMainWindow*>(dock.parentWidget());
  if (!main_window || main_window->dockWidgetArea(&dock) == Qt::NoDockWidgetArea) return;
  // The tabs of docks that share a place count as part of them.
  if (!main_window->tabifiedDockWidgets(&dock).isEmpty())
    for (const QTabBar* tabs :
         main_window->findChildren<QTabBar*>(QString(), Qt::FindDirectChildrenOnly))
      if (tabs->isVisible()) height += tabs->height();
  main_window->resizeDocks({&dock}, {height}, Qt::Vertical);
}

void keep_room_for_code(QMainWindow& window, const QWidget& code) {
  window.layout()->activate();
  grow_window(window, (window.height() - 3 * code.height()) / 2);
}

void grow_window(QMainWindow& window, int missing_height) {
  if (!window.isVisible() || window.isMaximized() || window.isFullScreen()) return;
  const QRect screen = window.screen()->availableGeometry();
  const int growth = std::min(missing_height, screen.height() - window.frameGeometry().height());
  if (growth <= 0) return;
  window.resize(window.width(), window.height() + growth);
  const int beyond_edge = window.frameGeometry().bottom() - screen.bottom();
  if (beyond_edge > 0) window.move(window.x(), std::max(screen.top(), window.y() - beyond_edge));
}
