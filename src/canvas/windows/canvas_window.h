#pragma once

#include <QMainWindow>

class CanvasWidget;

// A window of its own with something that belongs to a canvas. Always opens on the screen, and
// stays in front of the main window.
class CanvasWindow : public QMainWindow {
  Q_OBJECT
 public:
  void setVisible(bool visible) override;

 protected:
  CanvasWindow(CanvasWidget* canvas, QWidget* content);
};
