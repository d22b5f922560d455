#pragma once

#include <QMainWindow>

class CanvasWidget;

// A window of its own with something that belongs to a canvas. Always opens on the screen.
class CanvasWindow : public QMainWindow {
  Q_OBJECT
 protected:
  CanvasWindow(CanvasWidget* canvas, QWidget* content);
  void showEvent(QShowEvent* event) override;
};
