#pragma once

#include <QString>

class QDialog;
class QDialogButtonBox;
class QTextEdit;
class QWidget;

// Shows a dialog that the user has asked for, with the keyboard.
void show_with_keyboard(QDialog& dialog);

// Buttons that accept and reject the dialog; the second only with a text. Standard ones would take
// the toolkit's texts when the user changes the language.
QDialogButtonBox* make_dialog_buttons(QDialog& dialog, const QString& accept_text,
                                      const QString& reject_text = {});

// For dialogs with texts of several lines, in which Return alone begins a new one.
void accept_with_ctrl_return(QDialog& dialog, QWidget& accept_button);

// For a text that takes a while to write: when the dialog has been cancelled, it is there again the
// next time that the dialog begins alike. Undo brings back that beginning.
void keep_draft(const QDialog& dialog, QTextEdit& text_edit);
