#pragma once

class QApplication;

// The dark look of the whole program: style, palette, font and style sheet.
void apply_theme(QApplication& application);
