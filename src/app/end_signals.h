#pragma once

#include <QObject>
#include <functional>

// From now on SIGTERM, SIGINT and SIGHUP do not end the program but have `end` called from the
// event loop, once. When it takes long, the next signal ends the program at once.
void follow_end_signals(QObject* owner, const std::function<void()>& end);
