#include "shell/look/press_watcher.h"

#include <QApplication>

PressWatcher::PressWatcher(QWidget* area) : QObject(area), area_(area) {
  qApp->installEventFilter(this);
}

bool PressWatcher::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() == QEvent::MouseButtonPress && watched->isWidgetType() &&
      area_->isAncestorOf(static_cast<QWidget*>(watched)))
    emit pressed();
  return false;
}
