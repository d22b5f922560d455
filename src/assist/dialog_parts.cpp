#include "assist/dialog_parts.h"

#include <QDialog>

void show_with_keyboard(QDialog& dialog) {
  dialog.show();
  dialog.activateWindow();  // some desktops leave the keyboard in the code
}
