#include "shell/canvases/file_dock_handle.h"

#include <QMouseEvent>

FileDockHandle::FileDockHandle(const QString& name) {
  setAccessibleName(name);
  setFixedWidth(1);
}

void FileDockHandle::enterEvent(QEnterEvent*) {
  if (window()->isMaximized()) emit touched();
}

void FileDockHandle::mousePressEvent(QMouseEvent* event) {
  if (event->button() == Qt::LeftButton) emit touched();
}
