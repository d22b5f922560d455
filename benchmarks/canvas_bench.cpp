#include <QApplication>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTextBlock>
#include <QWheelEvent>
#include <numeric>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/drawing/code_metrics.h"
#include "canvas/editing/edit_state.h"
#include "canvas/marks/traced_lines.h"
#include "paint_watch.h"
#include "python_source.h"
#include "quiet_host.h"

namespace {

constexpr QSize window_size(1200, 800);

template <typename Widget>
std::unique_ptr<Widget> shown(std::unique_ptr<Widget> widget, QWidget* viewport) {
  widget->resize(window_size);
  PaintWatch watch(viewport);
  widget->show();
  watch.wait();
  return widget;
}

std::unique_ptr<CanvasWidget> open_canvas(const QString& text) {
  static QuietHost host;
  auto canvas = std::make_unique<CanvasWidget>(host);
  canvas->canvas_scene()->create_canvas_scene_content_from_py(text);
  canvas->canvas_scene()->draw_whole_grid = true;
  QWidget* viewport = canvas->canvas_view()->viewport();
  return shown(std::move(canvas), viewport);
}

std::unique_ptr<QPlainTextEdit> open_text_edit(const QString& text) {
  auto edit = std::make_unique<QPlainTextEdit>();
  edit->setFont(code_font());
  edit->setLineWrapMode(QPlainTextEdit::NoWrap);
  edit->setPlainText(text);
  QWidget* viewport = edit->viewport();
  return shown(std::move(edit), viewport);
}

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

// A letter and its removal, each until it is painted.
void type_letter(QWidget& target, QWidget* viewport) {
  PaintWatch watch(viewport);
  for (const auto& [key, text] : {std::pair(Qt::Key_X, "x"), {Qt::Key_Backspace, ""}}) {
    QKeyEvent press(QEvent::KeyPress, key, {}, text);
    QCoreApplication::sendEvent(&target, &press);
    watch.wait();
  }
}
constexpr int typed_line = 12;

CanvasView& canvas_to_type_on() {
  CanvasView& view = *open_canvas(python_text()).release()->canvas_view();
  view.activateWindow();
  view.setFocus();
  CanvasScene& scene = *view.canvas_scene();
  scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(typed_line), 5});
  return view;
}

QPlainTextEdit& text_edit_to_type_in() {
  QPlainTextEdit& edit = *open_text_edit(python_text()).release();
  edit.activateWindow();
  edit.setFocus();
  const QTextBlock line = edit.document()->findBlockByNumber(typed_line - 1);
  const int indent = int(line.text().size() - line.text().trimmed().size());
  QTextCursor cursor(line);
  cursor.movePosition(QTextCursor::Right, QTextCursor::MoveAnchor, indent + 5);
  edit.setTextCursor(cursor);
  return edit;
}

const AddBenchmark typing({.name = "canvas/key press",
                           .work =
                               [] {
                                 static CanvasView& view = canvas_to_type_on();
                                 type_letter(view, view.viewport());
                               },
                           .reference_name = "QPlainTextEdit",
                           .reference =
                               [] {
                                 static QPlainTextEdit& edit = text_edit_to_type_in();
                                 type_letter(edit, edit.viewport());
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
