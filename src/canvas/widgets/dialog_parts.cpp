#include "canvas/widgets/dialog_parts.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QHash>
#include <QPushButton>
#include <QShortcut>
#include <QTextEdit>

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

void keep_draft(const QDialog& dialog, QTextEdit& text_edit) {
  static QHash<std::pair<QString, QString>, QString> drafts;
  const std::pair key(dialog.windowTitle(), text_edit.toPlainText());
  if (const QString draft = drafts.take(key); !draft.isEmpty()) {
    QTextCursor all(text_edit.document());
    all.select(QTextCursor::Document);
    all.insertText(draft);
  }
  QObject::connect(&dialog, &QDialog::rejected, &text_edit, [key, &text_edit] {
    if (const QString text = text_edit.toPlainText(); text != key.second) drafts[key] = text;
  });
}
