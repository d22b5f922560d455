#pragma once

class QDialog;
class QWidget;

// Shows a dialog that the user has asked for, with the keyboard.
void show_with_keyboard(QDialog& dialog);

// For a field that is in its place: the style sheet gives placeholders half of the colour.
void strengthen_placeholder(QWidget& field);
