#pragma once

#include <QStringList>

#include "base/ui_text.h"

class CanvasHost;
class QDockWidget;
class QMainWindow;
class QTextEdit;

// Lists of words in small windows. Each is made when it is first wanted, floating and hidden.
QDockWidget* make_dock_widget_buquan(CanvasHost& host, QMainWindow* main_window);
QDockWidget* make_dock_widget_zuheci(CanvasHost& host, QMainWindow* main_window);

// The text of the second, one combination of words in each line.
void set_zuheci_text(const QDockWidget& dock_widget_zuheci, const QString& text);

// What the voice shows floats in the main window and never has the keyboard: the next word is for
// the code.
QTextEdit* make_word_list(QWidget* main_window, Language language);
// Each word with its number.
QString numbered_from_1(const QStringList& words);
