#pragma once

#include <QMainWindow>

// Can be dragged by any place that takes no mouse presses itself.
class DraggableWindow : public QMainWindow {
  Q_OBJECT
 public:
  using QMainWindow::QMainWindow;

  bool draggable = true;

 protected:
  void focusInEvent(QFocusEvent*) override {}
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;

 private:
  QPoint last_position_;
};
