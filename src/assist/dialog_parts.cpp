#include "assist/dialog_parts.h"

#include <QDialog>

#include "canvas/drawing/canvas_colors.h"

void show_with_keyboard(QDialog& dialog) {
  dialog.show();
  dialog.activateWindow();  // some desktops leave the keyboard in the code
}

void strengthen_placeholder(QWidget& field) {
  field.ensurePolished();
  QPalette colors = field.palette();
  colors.setColor(QPalette::PlaceholderText, QColor(muted_text_color));
  field.setPalette(colors);
}
