#include <QClipboard>
#include <QElapsedTimer>
#include <QGuiApplication>
#include <QSaveFile>
#include <QTemporaryDir>
#include <QTimer>
#include <ctime>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "open_editors.h"
#include "paint_watch.h"
#include "python_source.h"

namespace {

QString new_path() {
  static const QTemporaryDir folder;
  static int count = 0;
  return folder.filePath(QString("%1.py").arg(++count));
}

constexpr int line_in_function = 1232;
constexpr int line_between_functions = 205;

// With a number in place of "%1".
QString blocks(const QString& block, int line_count) {
  QString text;
  for (int number = 0; number < line_count / block.count('\n'); ++number) text += block.arg(number);
  return text;
}

CanvasWidget& new_canvas(const QString& text) { return *open_canvas(text, new_path()).release(); }
TypedEditor canvas_to_type_on(int line_count, int line = line_in_function) {
  return {new_canvas(python_source(line_count)), line};
}
TypedEditor text_edit_to_type_in(int line_count, int line = line_in_function) {
  return {*open_text_edit(python_source(line_count)).release(), line};
}

void type_line(TypedEditor& editor) {
  for (const QChar letter : QString("VALUE = TOTAL")) editor.press(letter.unicode());
  editor.press_and_wait(Qt::Key_Return);
}

// False when the figure is above its limit.
bool tell(const char* name, const QString& text, double figure, double at_most) {
  std::printf("%-28s %s", name, qPrintable(text));
  const bool good = keeps(figure, at_most);
  std::puts("");
  return good;
}

// First of all, or it would use what others have given back.
const AddBenchmark memory("editing/1,000 typed lines", [] {
  CanvasWidget& widget = new_canvas(python_source(10'000));
  TypedEditor canvas(widget, line_in_function);
  type_line(canvas);
  (void)widget.canvas_scene()->saving().finish_writing();
  const double before = resident_megabytes();
  for (int i = 0; i < 1000; ++i) type_line(canvas);
  (void)widget.canvas_scene()->saving().finish_writing();
  const double more = resident_megabytes() - before;
  return tell("editing/1,000 typed lines", QString("%1 MB").arg(more, 9, 'f', 3), more, 5);
});

// A letter is on the screen after 1.7 ms, of which 0.1 ms are ours; the rest is the window
// system's, and the same for Enter. So on a screen Enter takes 1.5 times as long as a letter when
// it costs us 1 ms, which is what QPlainTextEdit needs. The limits leave room for a busy machine,
// and for the longer text that the file gets meanwhile; how many letters an Enter costs here,
// without a screen, is only told.
void press_letter(TypedEditor& editor) {
  editor.take_focus();
  editor.press_and_wait(Qt::Key_X);
}
template <int line_count>
TypedEditor& canvas() {
  static TypedEditor editor = canvas_to_type_on(line_count);
  return editor;
}
template <int line_count>
TypedEditor& text_edit() {
  static TypedEditor editor = text_edit_to_type_in(line_count);
  return editor;
}

template <int line_count>
AddBenchmark enter(const char* name, double at_most) {
  return AddBenchmark({.name = name,
                       .prepare = [] { press_letter(canvas<line_count>()); },
                       .work = [] { canvas<line_count>().press_and_wait(Qt::Key_Return); },
                       .reference_name = "QPlainTextEdit",
                       .prepare_reference = [] { press_letter(text_edit<line_count>()); },
                       .reference = [] { text_edit<line_count>().press_and_wait(Qt::Key_Return); },
                       .at_most = at_most});
}
template <int line_count>
AddBenchmark enter_in_letters(const char* name) {
  return AddBenchmark({.name = name,
                       .prepare = [] { press_letter(canvas<line_count>()); },
                       .work = [] { canvas<line_count>().press_and_wait(Qt::Key_Return); },
                       .reference_name = "a letter",
                       .reference = [] { canvas<line_count>().press_and_wait(Qt::Key_X); }});
}
const AddBenchmark enter_10_000 = enter<10'000>("editing/Enter", 1.5);
// Each Enter has just written 4 MB, which leaves little in the processor's caches.
const AddBenchmark enter_100_000 = enter<100'000>("editing/Enter, 100,000 lines", 3);
const AddBenchmark letters_10_000 = enter_in_letters<10'000>("editing/Enter, in letters");
const AddBenchmark letters_100_000 = enter_in_letters<100'000>("editing/the same, 100,000 lines");

template <int line_count>
void mark_next_line() {
  canvas<line_count>().press_and_wait(Qt::Key_Down, Qt::ShiftModifier);
}
const AddBenchmark marking({.name = "editing/Shift+Down, 100,000 lines",
                            .prepare = [] { canvas<100'000>().take_focus(); },
                            .work = mark_next_line<100'000>,
                            .reference_name = "in 10,000",
                            .prepare_reference = [] { canvas<10'000>().take_focus(); },
                            .reference = mark_next_line<10'000>,
                            .at_most = 3});

// 1,000 lines that are pasted, taken back and made again.
class PastedLines {
 public:
  explicit PastedLines(const TypedEditor& editor) : editor_(editor) {}

  void bring_to(bool is_pasted) {
    editor_.take_focus();
    if (is_pasted_ != is_pasted) is_pasted ? paste() : undo();
  }
  void paste() {
    static const QString text = blocks("value = %1\n", 1000);
    QGuiApplication::clipboard()->setText(text);
    press(Qt::Key_V, true);
  }
  void undo() { press(Qt::Key_Z, false); }
  void redo() { press(Qt::Key_Z, true, Qt::ShiftModifier); }

 private:
  void press(int key, bool is_pasted, Qt::KeyboardModifiers modifiers = {}) {
    editor_.press_and_wait(key, Qt::ControlModifier | modifiers);
    is_pasted_ = is_pasted;
  }

  TypedEditor editor_;
  bool is_pasted_ = false;
};

PastedLines& canvas_lines() {
  static PastedLines lines(canvas_to_type_on(10'000, line_between_functions));
  return lines;
}
PastedLines& text_edit_lines() {
  static PastedLines lines(text_edit_to_type_in(10'000, line_between_functions));
  return lines;
}

const AddBenchmark pasting({.name = "editing/paste 1,000 lines",
                            .prepare = [] { canvas_lines().bring_to(false); },
                            .work = [] { canvas_lines().paste(); },
                            .reference_name = "QPlainTextEdit",
                            .prepare_reference = [] { text_edit_lines().bring_to(false); },
                            .reference = [] { text_edit_lines().paste(); },
                            .at_most = 1.5});
const AddBenchmark undoing({.name = "editing/undo of that",
                            .prepare = [] { canvas_lines().bring_to(true); },
                            .work = [] { canvas_lines().undo(); },
                            .reference_name = "the paste",
                            .prepare_reference = [] { canvas_lines().bring_to(false); },
                            .reference = [] { canvas_lines().paste(); },
                            .at_most = 1});
const AddBenchmark redoing({.name = "editing/redo of that",
                            .prepare =
                                [] {
                                  canvas_lines().bring_to(true);
                                  canvas_lines().bring_to(false);
                                },
                            .work = [] { canvas_lines().redo(); },
                            .reference_name = "the paste",
                            .prepare_reference = [] { canvas_lines().bring_to(false); },
                            .reference = [] { canvas_lines().paste(); },
                            .at_most = 1});

// As fast as somebody types, so that the file is written as often. Tells the processor time of all
// threads for one line.
double processor_ms(TypedEditor& editor, const std::function<void()>& save) {
  constexpr int count = 100;
  const auto now = [] {
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return double(time.tv_sec) * 1e3 + double(time.tv_nsec) * 1e-6;
  };
  editor.take_focus();
  const double start = now();
  for (int i = 0; i < count; ++i) {
    type_line(editor);
    save();
    QEventLoop pause;
    QTimer::singleShot(40, &pause, &QEventLoop::quit);
    pause.exec();
  }
  return (now() - start) / count;
}

const AddBenchmark typing("editing/typed line, saved", [] {
  CanvasWidget& widget = new_canvas(python_source(10'000));
  TypedEditor canvas(widget, line_in_function);
  const double time = processor_ms(canvas, [] {});  // it saves by itself

  QPlainTextEdit& edit = *open_text_edit(python_source(10'000)).release();
  TypedEditor text_edit(edit, line_in_function);
  const double reference = processor_ms(text_edit, [&edit, path = new_path()] {
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(edit.toPlainText().toUtf8()) < 0 ||
        !file.commit())
      std::abort();
  });
  const QString text = QString("%1 ms %2 x QPlainTextEdit, processor time");
  return tell("editing/typed line, saved",
              text.arg(time, 9, 'f', 3).arg(time / reference, 8, 'f', 2), time / reference, 1.4);
});

// Functions of five lines begin at each of these.
constexpr int target = 1001;
constexpr int first = 25'001;
constexpr int last = 75'001;

LinePtr line_of(CanvasScene& scene, int number) {
  return scene.document().get_item_line_by_lineno_in_pyfile(number);
}

void mark(CanvasScene& scene) {
  scene.highlighted_text().select({line_of(scene, first), 0}, {line_of(scene, last), 0});
}
void select(CanvasScene& scene) {
  scene.edit().leave();
  const LinePtr line = line_of(scene, first);
  const QList<LinePtr>& lines = std::static_pointer_cast<LineColumn>(line->upitem())->list0();
  const qsizetype start = lines.indexOf(line);
  scene.selection().selected_item_lines =
      lines.sliced(start, lines.indexOf(line_of(scene, last)) - start);
  scene.set_posline(line);
}
void copy(CanvasScene& scene) {
  select(scene);
  scene.clipboard().copy_with_content_of_house();
  scene.edit().enter({line_of(scene, target), 0});
}
void drag(CanvasScene& scene) {
  select(scene);
  scene.placer().mouseMove_drag_handle();
}
void drop(CanvasScene& scene) {
  const LinePtr line = line_of(scene, target);
  scene.placer().fangzhi_items_followed({get_uphouse(*line), line, 0});
}

// Half of 100,000 lines goes, comes or changes, and then that is undone.
constexpr struct {
  const char* name;
  void (*prepare)(CanvasScene& scene);
  void (*edit)(CanvasScene& scene);
} edits[] = {
    {"delete", mark, [](CanvasScene& scene) { scene.clipboard().delete_act(); }},
    {"cut", select, [](CanvasScene& scene) { scene.clipboard().cut_itemss(); }},
    {"paste", copy, [](CanvasScene& scene) { scene.placer().paste_stored_item_lines(); }},
    {"indent", mark, [](CanvasScene& scene) { scene.placer().voice_indent(); }},
    {"move", drag, drop},
};

bool edit_many_lines(const char* name, const QString& text) {
  CanvasWidget& canvas = new_canvas(text);
  CanvasScene& scene = *canvas.canvas_scene();
  const auto ms_until_painted = [&](const std::function<void()>& step) {
    (void)scene.saving().finish_writing();  // of the step before
    PaintWatch watch(canvas.canvas_view()->viewport());
    QElapsedTimer timer;
    timer.start();
    step();
    watch.wait();
    return double(timer.nsecsElapsed()) * 1e-6;
  };
  bool good = true;
  for (const auto& [edit_name, prepare, edit] : edits) {
    prepare(scene);
    const double time = ms_until_painted([&] { edit(scene); });
    if (scene.document().text() == text) qFatal("%s did nothing", edit_name);
    const double undo_time = ms_until_painted([&] { scene.undo().undo(); });
    if (scene.document().text() != text) qFatal("%s is not undone", edit_name);
    const QString row = QString("%1 ms to %2, %3 ms to undo it");
    good &= tell(name, row.arg(time, 9, 'f', 3).arg(edit_name).arg(undo_time, 0, 'f', 3),
                 std::max(time, undo_time), 500);
  }
  return good;
}

AddBenchmark many_lines(const char* name, const QString& block, const QString& head = {},
                        const QString& tail = {}) {
  return AddBenchmark(name,
                      [=] { return edit_many_lines(name, head + blocks(block, 100'000) + tail); });
}
const AddBenchmark in_bracket =
    many_lines("editing/50,000 in a bracket", "    %1,\n", "values = [\n", "]\n");
const AddBenchmark in_function =
    many_lines("editing/50,000 in a function", "    a += %1\n", "def f(a):\n");
const AddBenchmark in_functions = many_lines(
    "editing/50,000 in functions", "def f%1(a):\n    b = a + 1\n    c = a + b\n    return c\n\n");

}  // namespace
