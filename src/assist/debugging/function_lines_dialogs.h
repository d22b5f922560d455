#pragma once

#include <functional>
#include <optional>

#include "base/ui_text.h"

class QDialog;
class QWidget;

// Functions of the file in which the agent looks for a fault.
struct OfferedLines {
  QList<std::pair<int, QString>> functions;  // first line and name; the name can be missing
  // Shows the line; 0 when that was not possible.
  std::function<int(int lineno)> jump_to_lineno_from_outside = {};
};

// Asks where a function of the program begins and ends. Returns at once, and the dialog deletes
// itself; who cancels it is not heard of. It stays open when `given` cannot use the lines.
using GivenLineRange = std::function<bool(const QString& start_lines, const QString& end_lines)>;
QDialog* input_function_lines_dialog(QWidget* parent, Language language, const UiText& labeltext,
                                     const OfferedLines& lines, const GivenLineRange& given);

// Asks which of the functions have to do with the fault, and for others. None when the user closes
// the dialog.
struct SelectedLines {
  QString added;       // as the user has typed them
  QList<int> removed;  // of the offered ones
};
using GivenSelection = std::function<void(const std::optional<SelectedLines>& selected)>;
QDialog* select_function_lines_dialog(QWidget* parent, Language language, const OfferedLines& lines,
                                      const GivenSelection& given);
