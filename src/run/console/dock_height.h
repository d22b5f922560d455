#pragma once

#include <QDockWidget>

class QMainWindow;

// Has the main window make room for a docked window; the code gets or gives the difference.
void set_dock_height(QDockWidget& dock, int height);

// As far as the screen has room.
void grow_window(QMainWindow& window, int missing_height);

// The window grows when its docks leave less than a third of its height to the code.
void keep_room_for_code(QMainWindow& window, const QWidget& code);
