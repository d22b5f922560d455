#pragma once

#include <QList>
#include <QPointer>

class CanvasRegistry;
class QWidget;

// Shows what stands behind the canvas that the user works on, each in a window that is open only
// until the user goes on working.
class CanvasSideWindows {
 public:
  explicit CanvasSideWindows(const CanvasRegistry& registry) : registry_(registry) {}

  void show_program();
  void show_image_source_window();
  void show_json_window();
  void close_image_program_json_window();

 private:
  void bring_up(QWidget* window);

  const CanvasRegistry& registry_;
  QList<QPointer<QWidget>> wait_to_hide_;
};
