#pragma once

#include <functional>

#include "base/ui_text.h"

class QDialog;
class QWidget;

struct DebugFileFields {
  UiText window_title;
  QString file = {};  // that is offered
  // That the user works on, which is meant without a path; empty for none.
  std::function<QString()> working_file;
  QString folder = {};        // in which to look for others
  QString history_file = {};  // what was chosen lately, one path in a line, the newest first
};
// Asks for the Python file in which the agent is to look for a fault. Returns at once, and the
// dialog deletes itself; who cancels it is not heard of.
QDialog* choose_debug_file(QWidget* parent, Language language, const DebugFileFields& fields,
                           const std::function<void(const QString& file)>& chosen);
