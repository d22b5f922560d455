#include "canvas/widgets/dialog_parts.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QShortcut>

void show_with_keyboard(QDialog& dialog) {
  dialog.show();
  dialog.activateWindow();  // some desktops leave the keyboard in the code
}

QDialogButtonBox* make_dialog_buttons(QDialog& dialog, const QString& accept_text,
                                      const QString& reject_text) {
  auto* buttons = new QDialogButtonBox;
  buttons->addButton(accept_text, QDialogButtonBox::AcceptRole);
  if (!reject_text.isEmpty()) buttons->addButton(reject_text, QDialogButtonBox::RejectRole);
  QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
  return buttons;
}

void accept_with_ctrl_return(QDialog& dialog, QWidget& accept_button) {
  for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Enter})
    QObject::connect(new QShortcut(Qt::CTRL | key, &dialog), &QShortcut::activated, &dialog,
                     &QDialog::accept);
  accept_button.setToolTip(QKeySequence(Qt::CTRL | Qt::Key_Return).toString());
}
