#include "assist/function_lines_dialogs.h"

QDialog* input_function_lines_dialog(QWidget*, Language, const UiText&, const OfferedLines&,
                                     const GivenLineRange&) {
  return nullptr;
}

QDialog* select_function_lines_dialog(QWidget*, Language, const OfferedLines&,
                                      const GivenSelection&) {
  return nullptr;
}
