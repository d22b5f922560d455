#include <QApplication>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "paint_watch.h"
#include "quiet_host.h"

namespace {

// With the text cursor in the middle of a line of 5 MB, never deleted: the application goes before
// static objects.
CanvasView& view_in_long_line() {
  static QuietHost host;
  QString line = "data = [";
  for (int i = 0; line.size() < 5'000'000; ++i) line += QString("%1, '中文', ").arg(i);
  auto* canvas = new CanvasWidget(host);
  CanvasScene& scene = *canvas->canvas_scene();
  scene.create_canvas_scene_content_from_py("import os\n" + line + "]\n");
  scene.draw_whole_grid = true;
  canvas->resize(1200, 800);
  canvas->show();
  canvas->activateWindow();
  scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(2), int(line.size() / 2)});
  return *canvas->canvas_view();
}

void type_letter() {
  static CanvasView& view = view_in_long_line();
  PaintWatch watch(view.viewport());
  QKeyEvent event(QEvent::KeyPress, Qt::Key_X, Qt::NoModifier, "x");
  QCoreApplication::sendEvent(&view, &event);
  watch.wait();
}

const AddBenchmark letter({.name = "canvas/letter in a 5 MB line",
                           .work = type_letter,
                           .at_most_ms = 400});

}  // namespace
