#include <QKeyEvent>
#include <QScrollBar>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_state.h"
#include "canvas/search/scene_search.h"
#include "canvas/search/scene_search_bar.h"
#include "open_editors.h"
#include "paint_watch.h"

namespace {

// In functions, or all in one line.
const QString& text_with_matches(bool is_one_line = false) {
  static const QString function =
      "def wave_height(first, second):\n    return wave_speed(first) * second\n";
  static const QString functions = function.repeated(10'000);
  static const QString line = "x = [" + QString("wave_1, ").repeated(20'000) + "]\n";
  return is_one_line ? line : functions;
}

// With its bar open. Never deleted: the application is gone before static objects are.
CanvasWidget& canvas_with(const QString& text, const QString& query) {
  CanvasWidget& canvas = *open_canvas(text).release();
  canvas.activateWindow();
  canvas.search_bar().open_singal_scene_text_search_no_ctrl(query);
  return canvas;
}
CanvasWidget& searched_canvas(bool is_one_line = false) {
  static CanvasWidget& functions = canvas_with(text_with_matches(), "wave");
  static CanvasWidget& line = canvas_with(text_with_matches(true), "wave");
  return is_one_line ? line : functions;
}

void wait_for_paint(CanvasWidget& canvas, const std::function<void()>& action) {
  PaintWatch watch(canvas.canvas_view()->viewport());
  action();
  watch.wait();
}

void search(CanvasWidget& canvas) {
  canvas.canvas_scene()->search().after_search_no_change = false;  // or it would be a step
  wait_for_paint(canvas, [&] { canvas.search_bar().scene_on_return_pressed(); });
}

void scroll(CanvasWidget& canvas, QScrollBar& bar) {
  const int page = bar.value() + 2 * bar.pageStep() > bar.maximum() ? -bar.value() : bar.pageStep();
  wait_for_paint(canvas, [&] { bar.setValue(bar.value() + page); });
}

AddBenchmark marks(const char* name, const std::function<void()>& work, bool is_one_line = false,
                   double at_most = 1) {
  return AddBenchmark({.name = name,
                       .work = work,
                       .reference_name = "opening the file",
                       .reference = [=] { open_canvas(text_with_matches(is_one_line)); },
                       .at_most = at_most});
}
const AddBenchmark searching =
    marks("search bar/20,000 matches", [] { search(searched_canvas()); });
const AddBenchmark scrolling = marks("search bar/scroll", [] {
  scroll(searched_canvas(), *searched_canvas().canvas_view()->verticalScrollBar());
});
const AddBenchmark whole_file = marks("search bar/whole file in sight", [] {
  static CanvasView& view = *canvas_with(text_with_matches(), "wave").canvas_view();
  view.setTransform(QTransform::fromScale(0.05, 0.05));
  view.viewport()->repaint();
});
const AddBenchmark searching_line = marks(
    "search bar/one line", [] { search(searched_canvas(true)); }, true, 2);
const AddBenchmark scrolling_line = marks(
    "search bar/scroll in one line",
    [] {
      scroll(searched_canvas(true), *searched_canvas(true).canvas_view()->horizontalScrollBar());
    },
    true, 2);

// Takes no longer when more is found.
const AddBenchmark stepping({.name = "search bar/step",
                             .work =
                                 [] {
                                   wait_for_paint(searched_canvas(), [] {
                                     searched_canvas().search_bar().go_to_next_item();
                                   });
                                 },
                             .reference_name = "among 20 matches",
                             .reference =
                                 [] {
                                   static CanvasWidget& canvas = canvas_with(
                                       text_with_matches().first(text_with_matches().size() / 1000),
                                       "wave");
                                   wait_for_paint(canvas,
                                                  [] { canvas.search_bar().go_to_next_item(); });
                                 },
                             .at_most = 2});

void type_letter(CanvasWidget& canvas) {
  CanvasView& view = *canvas.canvas_view();
  CanvasScene& scene = *canvas.canvas_scene();
  if (!scene.edit().text_cursor()) {
    view.setFocus();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(12), 5});
  }
  for (const auto& [key, text] : {std::pair(Qt::Key_X, "x"), {Qt::Key_Backspace, ""}})
    wait_for_paint(canvas, [&] {
      QKeyEvent press(QEvent::KeyPress, key, {}, text);
      QCoreApplication::sendEvent(&view, &press);
    });
}
const AddBenchmark typing({.name = "search bar/key press",
                           .work =
                               [] {
                                 static CanvasWidget& canvas =
                                     canvas_with(text_with_matches(), "wave");
                                 type_letter(canvas);
                               },
                           .reference_name = "without marks",
                           .reference =
                               [] {
                                 static CanvasWidget& canvas = canvas_with(text_with_matches(), {});
                                 type_letter(canvas);
                               },
                           .at_most = 1.5});

}  // namespace
