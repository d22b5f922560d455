#pragma once

#include <QObject>

#include "base/result.h"

// Prepares the error log, catches what no handler catches, and begins in the background to note the
// Python interpreter for the user's projects and, on macOS, to build the desktop launcher.
void startup_prepare(const QString& resource_folder);

// Asks the `python3` of the search path which interpreter it is and writes that into
// python_path.txt; gives the path. Takes a fifth of a second, so never call it in the GUI thread.
Result<QString> write_python_path_file(const QString& resource_folder);

// Starts a timer of the object itself and prints who did so.
int traced_start_timer(QObject& object, int interval, Qt::TimerType type = Qt::CoarseTimer);
