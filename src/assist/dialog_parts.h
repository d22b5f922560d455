#pragma once

class QDialog;
class QPushButton;

// Shows a dialog that the user has asked for, with the keyboard.
void show_with_keyboard(QDialog& dialog);

// For dialogs with texts of several lines, in which Return alone begins a new one.
void accept_with_ctrl_return(QDialog& dialog, QPushButton& accept_button);
