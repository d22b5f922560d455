#include <QSplitter>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/ai_area_text.h"
#include "open_editors.h"
#include "paint_watch.h"
#include "python_source.h"
#include "quiet_host.h"

namespace {

// 5,000 lines, half of them code, and none of its prose seen before.
QString long_answer() {
  static int day = 0;
  QString answer = "Why?\n\nAi answer:\n";
  const QStringList code = python_source(2500).split('\n');
  for (int i = 0; i < 2500; ++i) {
    if (i % 50 == 0) answer += i % 100 == 0 ? "```python\n" : "```\n";
    answer += i % 100 < 50 ? code[i] + '\n'
                           : QString("The tide of day %1 is high enough for it.\n").arg(++day);
    answer += i % 100 < 50 ? code[i] + '\n' : QString("第 %1 天的潮水足够高。\n").arg(day);
  }
  return answer;
}

CanvasWidget& make_area() {
  static QuietHost host;
  auto& area = *new CanvasWidget(host, CanvasKind::AiArea);
  area.resize(520, 700);
  return area;
}

CanvasWidget& area_alone() {
  static CanvasWidget& area = []() -> CanvasWidget& {
    CanvasWidget& made = make_area();
    made.show();
    return made;
  }();
  return area;
}

QString next_answer;

void clear_area() {
  clear_all_ai_lines(*area_alone().canvas_scene());
  next_answer = long_answer();
}

void add_answer() {
  PaintWatch watch(area_alone().canvas_view()->viewport());
  CanvasScene& scene = *area_alone().canvas_scene();
  add_lines_for_ai_scene(scene, break_prose(next_answer, readable_columns(scene)));
  watch.wait();
}

// A canvas in a window, with an answer beside it or an empty place.
TypedEditor& code_beside(bool has_answer) {
  auto& window = *new QSplitter;
  CanvasWidget& code = *open_canvas(python_source(10'000)).release();
  window.addWidget(&code);
  if (has_answer) {
    CanvasWidget& area = make_area();
    window.addWidget(&area);
    add_lines_for_ai_scene(*area.canvas_scene(), long_answer());
  } else {
    window.addWidget(new QWidget);
  }
  window.setSizes({900, 520});
  window.resize(1420, 800);
  PaintWatch watch(code.canvas_view()->viewport());
  window.show();
  watch.wait();
  return *new TypedEditor(code, 20);
}

TypedEditor& code_with_answer() {
  static TypedEditor& editor = code_beside(true);
  return editor;
}

TypedEditor& code_alone() {
  static TypedEditor& editor = code_beside(false);
  return editor;
}

const AddBenchmark answer({.name = "ai area/add 5,000 lines",
                           .prepare = clear_area,
                           .work = add_answer,
                           .at_most_ms = 50});
const AddBenchmark typing({.name = "ai area/key in the code beside it",
                           .prepare = [] { code_with_answer().take_focus(); },
                           .work = [] { code_with_answer().press_and_wait(Qt::Key_X); },
                           .reference_name = "without it",
                           .prepare_reference = [] { code_alone().take_focus(); },
                           .reference = [] { code_alone().press_and_wait(Qt::Key_X); },
                           .at_most = 1.3});

}  // namespace
