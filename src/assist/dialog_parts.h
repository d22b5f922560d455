#pragma once

class QDialog;

// Shows a dialog that the user has asked for, with the keyboard.
void show_with_keyboard(QDialog& dialog);
