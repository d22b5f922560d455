#pragma once

#include <QStringList>

class CanvasHost;
class QDockWidget;
class QMainWindow;

// Lists of words in small windows. Each is made when it is first wanted, floating and hidden.
QDockWidget* make_dock_widget_buquan(CanvasHost& host, QMainWindow* main_window);
QDockWidget* make_dock_widget_zuheci(CanvasHost& host, QMainWindow* main_window);

// The first shows these words with their numbers instead of the signs.
void set_buquan_list(const QDockWidget& dock_widget_buquan, const QStringList& words);
// The text of the second, one combination of words in each line.
void set_zuheci_text(const QDockWidget& dock_widget_zuheci, const QString& text);
