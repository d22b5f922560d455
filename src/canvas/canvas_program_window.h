#pragma once

#include <QMainWindow>

class CanvasWidget;
class QPlainTextEdit;

// Shows the Python text of a canvas, to be read and copied.
class CanvasProgramWindow : public QMainWindow {
  Q_OBJECT
 public:
  explicit CanvasProgramWindow(CanvasWidget* parent);

  // Shows the window, too.
  void setText(const QString& value);

 private:
  QPlainTextEdit* const edit_;
};
