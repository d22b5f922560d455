#pragma once

#include <QWidget>

// A strip one pixel wide at the edge of the window, which the pointer finds blindly while the
// window fills the screen.
class FileDockHandle : public QWidget {
  Q_OBJECT
 public:
  explicit FileDockHandle(const QString& name);

 signals:
  // Pressed or, in a maximised window, hovered.
  void touched();

 protected:
  void enterEvent(QEnterEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
};
