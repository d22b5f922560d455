#include "run/dock_height.h"

#include <QMainWindow>
#include <QTabBar>

void set_dock_height(QDockWidget& dock, int height) {
  if (dock.isFloating()) return dock.resize(dock.width(), height);
  auto* main_window = qobject_cast<QMainWindow*>(dock.parentWidget());
  if (!main_window) return;
  // The tabs of docks that share a place count as part of them.
  if (!main_window->tabifiedDockWidgets(&dock).isEmpty())
    for (const QTabBar* tabs :
         main_window->findChildren<QTabBar*>(QString(), Qt::FindDirectChildrenOnly))
      if (tabs->isVisible()) height += tabs->height();
  main_window->resizeDocks({&dock}, {height}, Qt::Vertical);
}
