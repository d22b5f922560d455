#pragma once

#include <QObject>
#include <QPointer>

#include "base/ui_text.h"

class CanvasRegistry;
class QLayout;

// Shows what stands behind the canvas that the user works on, each in a window that is open only
// until the user goes on working.
class CanvasSideWindows : public QObject {
  Q_OBJECT
 public:
  // `canvases` is where the user works.
  CanvasSideWindows(const CanvasRegistry& registry, QWidget& canvases);

  // For the edge of the main window; each brings up one of the windows.
  QLayout* make_handles(Language language);

  void show_program();
  void show_image_source_window();
  void show_json_window();
  void close_image_program_json_window();

 private:
  void bring_up(QWidget* window);

  const CanvasRegistry& registry_;
  QList<QPointer<QWidget>> wait_to_hide_;
};
