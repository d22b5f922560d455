#include <QApplication>
#include <QScrollBar>
#include <QWheelEvent>
#include <numeric>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/marks/traced_lines.h"
#include "open_editors.h"
#include "paint_watch.h"
#include "python_source.h"

namespace {

const QString& python_text() {
  static const QString text = python_source(10'000);
  return text;
}
const QString& chinese_text() {
  static const QString text =
      QString("    结果 = 读取文件(path, 编码=\"utf-8\")  # 返回值是列表，错误则抛出异常\n")
          .repeated(10'000);
  return text;
}

// Widgets that stay are never deleted: the application is gone before static objects are.
CanvasView& view_of(const QString& text) {
  static QHash<QString, CanvasWidget*> canvases;
  CanvasWidget*& canvas = canvases[text];
  if (!canvas) canvas = open_canvas(text).release();
  return *canvas->canvas_view();
}
QPlainTextEdit& text_edit_of(const QString& text) {
  static QHash<QString, QPlainTextEdit*> edits;
  QPlainTextEdit*& edit = edits[text];
  if (!edit) edit = open_text_edit(text).release();
  return *edit;
}

// Down through the file and up again.
void scroll_page(const QString& text) {
  static int direction = 1;
  CanvasView& view = view_of(text);
  QScrollBar* bar = view.verticalScrollBar();
  if (bar->value() + direction * bar->pageStep() > bar->maximum()) direction = -1;
  if (bar->value() + direction * bar->pageStep() < 0) direction = 1;
  PaintWatch watch(view.viewport());
  bar->setValue(bar->value() + direction * bar->pageStep());
  watch.wait();
}

// Some steps in and out again, too fast for the view to prepare their letters.
void zoom_step() {
  static int steps = 0;
  CanvasView& view = view_of(python_text());
  const int delta = (steps++ / 5) % 2 ? -120 : 120;
  const QPointF middle = view.viewport()->rect().center();
  QWheelEvent event(middle, view.viewport()->mapToGlobal(middle), {}, {0, delta}, Qt::NoButton,
                    Qt::ControlModifier, Qt::NoScrollPhase, false);
  PaintWatch watch(view.viewport());
  QCoreApplication::sendEvent(view.viewport(), &event);
  watch.wait();
}

CanvasView& zoomed_view() {
  static CanvasView& view = *open_canvas(python_text()).release()->canvas_view();
  return view;
}
void repaint_at(double scale, CanvasView& view = zoomed_view()) {
  if (view.transform().m11() != scale) view.setTransform(QTransform::fromScale(scale, scale));
  view.viewport()->repaint();
}

const AddBenchmark opening({.name = "canvas/open",
                            .work = [] { open_canvas(python_text()); },
                            .reference_name = "QPlainTextEdit",
                            .reference = [] { open_text_edit(python_text()); },
                            .at_most = 0.6});
const AddBenchmark memory({.name = "canvas/memory",
                           .make = [] { return std::shared_ptr<void>(open_canvas(python_text())); },
                           .reference_name = "QPlainTextEdit",
                           .make_reference =
                               [] { return std::shared_ptr<void>(open_text_edit(python_text())); },
                           .at_most = 1.5});

// A letter and its removal.
void type_letter(TypedEditor& editor) {
  editor.press_and_wait(Qt::Key_X);
  editor.press_and_wait(Qt::Key_Backspace);
}
constexpr int typed_line = 12;

const AddBenchmark typing({.name = "canvas/key press",
                           .work =
                               [] {
                                 static TypedEditor canvas(*open_canvas(python_text()).release(),
                                                           typed_line);
                                 type_letter(canvas);
                               },
                           .reference_name = "QPlainTextEdit",
                           .reference =
                               [] {
                                 static TypedEditor edit(*open_text_edit(python_text()).release(),
                                                         typed_line);
                                 type_letter(edit);
                               },
                           .at_most = 1.5});

AddBenchmark painting(const char* name, const std::function<void()>& work, double at_most = 1.7,
                      const QString& (*text)() = python_text) {
  return AddBenchmark({.name = name,
                       .work = work,
                       .reference_name = "repaint of QPlainTextEdit",
                       .reference = [text] { text_edit_of(text()).viewport()->repaint(); },
                       .at_most = at_most});
}
const AddBenchmark scrolling = painting("canvas/scroll a page", [] { scroll_page(python_text()); });
const AddBenchmark scrolling_far = painting("canvas/scroll, 100,000 lines", [] {
  static const QString text = python_source(100'000);
  scroll_page(text);
});
const AddBenchmark scrolling_chinese = painting(
    "canvas/scroll, Chinese", [] { scroll_page(chinese_text()); }, 1.7, chinese_text);
const AddBenchmark long_line = painting("canvas/repaint, long line", [] {
  static const QString text = QString("v1=f(1,'s');").repeated(10'000);
  repaint_at(1, view_of(text));
});
const AddBenchmark zooming = painting("canvas/zoom step", zoom_step);
const AddBenchmark small = painting("canvas/repaint, bars", [] { repaint_at(0.3); });
const AddBenchmark small_emoji = painting("canvas/repaint, bars for emoji", [] {
  static const QString text =
      QString("x = '😀 नमस्ते'  # 👨‍👩‍👧\n").repeated(1000);
  repaint_at(0.2, view_of(text));
});
const AddBenchmark smallest = painting("canvas/repaint, whole file", [] { repaint_at(0.05); });
const AddBenchmark largest = painting("canvas/repaint, large letters", [] { repaint_at(6); });

// Once a second while a program runs.
void mark_executed_lines() {
  static QList<int> linenos(10'000);
  std::iota(linenos.begin(), linenos.end(), 1);
  CanvasScene& scene = *static_cast<CanvasScene*>(view_of(python_text()).scene());
  scene.traced_lines().set_executed_linenos({});
  scene.traced_lines().set_executed_linenos(linenos);
}
const AddBenchmark marking({.name = "canvas/mark executed lines",
                            .work = mark_executed_lines,
                            .at_most_ms = 10});

}  // namespace
