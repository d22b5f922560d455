#pragma once

class QApplication;
class QWidget;

// The dark look of the whole program: style, palette, font and style sheet.
void apply_theme(QApplication& application);

// "huifu" is to restore.
void huifu_color_for_dock_widget(QWidget& dock_widget);
