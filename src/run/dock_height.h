#pragma once

#include <QDockWidget>

// Has the main window make room for a docked window; the code gets or gives the difference.
void set_dock_height(QDockWidget& dock, int height);
