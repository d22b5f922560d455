#include "shell/canvas_side_windows.h"

#include <QFileInfo>
#include <QScreen>
#include <QStyle>

#include "canvas/canvas_data_window.h"
#include "canvas/canvas_image_window.h"
#include "canvas/canvas_program_window.h"
#include "canvas/canvas_widget.h"
#include "shell/canvas_registry.h"

namespace {

// With its frame, whose size nobody knows before the window is shown.
void move_onto_screen(QWidget& window, const QRect& screen) {
  const int frame = 2 * window.style()->pixelMetric(QStyle::PM_TitleBarHeight);
  const QRect room = screen.adjusted(0, 0, -frame, -frame);
  window.resize(window.size().boundedTo(room.size()));
  window.move(std::clamp(window.x(), room.x(), room.right() + 1 - window.width()),
              std::clamp(window.y(), room.y(), room.bottom() + 1 - window.height()));
}

}  // namespace

void CanvasSideWindows::show_program() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  bring_up(canvas->program_window(), *canvas);
  canvas->show_program_window_content();
}

void CanvasSideWindows::show_image_source_window() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  bring_up(canvas->image_window(), *canvas);
  canvas->show_image_source_window();
}

void CanvasSideWindows::show_json_window() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  canvas->json_window()->setWindowTitle(QFileInfo(canvas->current_json_save_path).fileName());
  bring_up(canvas->json_window(), *canvas);
  canvas->show_json_window_content();
}

void CanvasSideWindows::bring_up(QWidget* window, const CanvasWidget& canvas) {
  if (!window->isVisible()) move_onto_screen(*window, canvas.screen()->availableGeometry());
  window->show();
  window->raise();
  if (!wait_to_hide_.contains(window)) wait_to_hide_ += window;
}

void CanvasSideWindows::close_image_program_json_window() {
  for (const QPointer<QWidget>& window : std::exchange(wait_to_hide_, {}))
    if (window) window->close();
}
