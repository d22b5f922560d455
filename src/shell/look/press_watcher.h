#pragma once

#include <QObject>

class QWidget;

// Tells of every press of a mouse button inside a widget, also where a canvas keeps it for itself.
class PressWatcher : public QObject {
  Q_OBJECT
 public:
  explicit PressWatcher(QWidget* area);

 signals:
  void pressed();

 protected:
  bool eventFilter(QObject* watched, QEvent* event) override;

 private:
  QWidget* const area_;
};
