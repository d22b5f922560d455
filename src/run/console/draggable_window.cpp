#include "run/console/draggable_window.h"

#include <QMouseEvent>

constexpr int dragging_threshold = 5;

void DraggableWindow::mousePressEvent(QMouseEvent* event) {
  if (draggable && event->button() == Qt::LeftButton) {
    last_position_ = event->globalPosition().toPoint();
    setCursor(Qt::ClosedHandCursor);
  }
  QMainWindow::mousePressEvent(event);
}

void DraggableWindow::mouseMoveEvent(QMouseEvent* event) {
  const QPoint position = event->globalPosition().toPoint();
  const QPoint way = position - last_position_;
  if (draggable && event->buttons() & Qt::LeftButton &&
      std::max(std::abs(way.x()), std::abs(way.y())) > dragging_threshold) {
    move(pos() + way);
    last_position_ = position;
  }
  QMainWindow::mouseMoveEvent(event);
}

void DraggableWindow::mouseReleaseEvent(QMouseEvent* event) {
  if (draggable && event->button() == Qt::LeftButton) setCursor(Qt::ArrowCursor);
  QMainWindow::mouseReleaseEvent(event);
}
