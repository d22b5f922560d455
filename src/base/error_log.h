#pragma once

#include <QString>
#include <exception>

#include "base/result.h"

// Appends a record to the error log: date, severity and message, further lines below it. Can be
// called from every thread; before the log has its place, and when it can't be written, the record
// goes to the standard error stream.
void log_error(const QString& message);

// Records an error that nobody expected and that reached the outermost handler. `place` tells
// where it was caught, such as the widget and the event.
void log_unhandled_exception(const std::exception_ptr& error, const QString& place);
// What the user is told of it.
Error unexpected_error();
