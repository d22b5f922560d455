#include "assist/debug_file_dialog.h"

QDialog* choose_debug_file(QWidget*, Language, const DebugFileFields&,
                           const std::function<void(const QString&)>&) {
  return nullptr;
}
