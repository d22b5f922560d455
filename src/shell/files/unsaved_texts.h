#pragma once

#include <QList>
#include <QString>

class CanvasWidget;

// For an end at which nobody can be asked: saves what is open. What can't be saved goes into a file
// of its own beside the safety copies, and the error log tells where it is.
void save_or_put_aside(const QList<CanvasWidget*>& canvases, const QString& up_res_path);
