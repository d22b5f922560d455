#pragma once

#include <QCoreApplication>
#include <QEvent>
#include <QWidget>

// Notices when a widget has painted itself.
class PaintWatch : public QObject {
 public:
  explicit PaintWatch(QWidget* widget) { widget->installEventFilter(this); }
  void wait() {
    painted_ = false;
    while (!painted_) QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
  }

 private:
  bool eventFilter(QObject*, QEvent* event) override {
    if (event->type() == QEvent::Paint) painted_ = true;
    return false;
  }
  bool painted_ = false;
};
