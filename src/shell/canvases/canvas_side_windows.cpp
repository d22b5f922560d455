#include "shell/canvases/canvas_side_windows.h"

#include <QFileInfo>
#include <QVBoxLayout>

#include "canvas/canvas_widget.h"
#include "canvas/windows/canvas_data_window.h"
#include "canvas/windows/canvas_image_window.h"
#include "canvas/windows/canvas_program_window.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/file_dock_handle.h"
#include "shell/look/press_watcher.h"

CanvasSideWindows::CanvasSideWindows(const CanvasRegistry& registry, QWidget& canvases)
    : registry_(registry) {
  connect(new PressWatcher(&canvases), &PressWatcher::pressed, this,
          &CanvasSideWindows::close_image_program_json_window);
}

QLayout* CanvasSideWindows::make_handles(Language language) {
  auto* column = new QVBoxLayout;
  const auto add = [&](const UiText& name, void (CanvasSideWindows::*bring_up_window)()) {
    auto* handle = new FileDockHandle(name.in(language));
    column->addWidget(handle);
    connect(handle, &FileDockHandle::touched, this, bring_up_window);
  };
  add(ui_text("image", "图片"), &CanvasSideWindows::show_image_source_window);
  add(ui_text("code", "代码"), &CanvasSideWindows::show_program);
  add(ui_text("json", "json"), &CanvasSideWindows::show_json_window);
  return column;
}

void CanvasSideWindows::show_program() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  bring_up(canvas->program_window());
  canvas->show_program_window_content();
}

void CanvasSideWindows::show_image_source_window() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  bring_up(canvas->image_window());
  canvas->show_image_source_window();
}

void CanvasSideWindows::show_json_window() {
  CanvasWidget* canvas = registry_.get_active_canvas_widget();
  if (!canvas) return;
  canvas->json_window()->setWindowTitle(QFileInfo(canvas->current_json_save_path).fileName());
  bring_up(canvas->json_window());
  canvas->show_json_window_content();
}

void CanvasSideWindows::bring_up(QWidget* window) {
  window->setAttribute(Qt::WA_ShowWithoutActivating);  // somebody may be typing
  window->show();
  window->setAttribute(Qt::WA_ShowWithoutActivating, false);
  window->raise();
  if (!wait_to_hide_.contains(window)) wait_to_hide_ += window;
}

void CanvasSideWindows::close_image_program_json_window() {
  for (const QPointer<QWidget>& window : std::exchange(wait_to_hide_, {}))
    if (window) window->close();
}
