#include "assist/dialog_parts.h"

#include <QDialog>
#include <QPushButton>
#include <QShortcut>

void show_with_keyboard(QDialog& dialog) {
  dialog.show();
  dialog.activateWindow();  // some desktops leave the keyboard in the code
}

void accept_with_ctrl_return(QDialog& dialog, QPushButton& accept_button) {
  for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter})
    QObject::connect(new QShortcut(Qt::CTRL | key, &dialog), &QShortcut::activated, &dialog,
                     &QDialog::accept);
  accept_button.setToolTip(QKeySequence(Qt::CTRL | Qt::Key_Return).toString());
}
