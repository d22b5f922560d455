#include <QClipboard>
#include <QElapsedTimer>
#include <QFile>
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

// What a user does to the lines of a file, until it is painted.

namespace {

QString new_path() {
  static const QTemporaryDir folder;
  static int count = 0;
  return folder.filePath(QString("%1.py").arg(++count));
}

constexpr int line_in_function = 1232;
constexpr int line_between_functions = 205;
constexpr const char* small_function =
    "def f%1(a):\n    b = a + 1\n    c = a + b\n    return c\n\n";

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

double megabytes_in_use() {
  QFile file("/proc/self/statm");
  if (!file.open(QIODevice::ReadOnly)) std::abort();
  return double(file.readAll().split(' ')[1].toLongLong()) * 4096 / 1e6;
}

// First of all, or it would use what others have given back.
const AddBenchmark memory("editing/1,000 typed lines", [] {
  CanvasWidget& widget = new_canvas(python_source(10'000));
  TypedEditor canvas(widget, line_in_function);
  type_line(canvas);
  const double before = megabytes_in_use();
  for (int i = 0; i < 1000; ++i) type_line(canvas);
  (void)widget.canvas_scene()->saving().finish_writing();
  const double more = megabytes_in_use() - before;
  std::printf("%-28s %9.3f MB", "editing/1,000 typed lines", more);
  const bool good = keeps(more, 5);
  std::puts("");
  return good;
});

// Without a screen, a letter costs what painting one line does. On a screen the window system takes
// ten times as long, for Enter hardly longer than for a letter. So the limit is that of another
// editor's Enter, and how many letters it costs is only told.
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
AddBenchmark enter(const char* name) {
  return AddBenchmark({.name = name,
                       .prepare = [] { press_letter(canvas<line_count>()); },
                       .work = [] { canvas<line_count>().press_and_wait(Qt::Key_Return); },
                       .reference_name = "QPlainTextEdit",
                       .prepare_reference = [] { press_letter(text_edit<line_count>()); },
                       .reference = [] { text_edit<line_count>().press_and_wait(Qt::Key_Return); },
                       .at_most = 1.5});
}
template <int line_count>
AddBenchmark enter_in_letters(const char* name) {
  return AddBenchmark({.name = name,
                       .prepare = [] { press_letter(canvas<line_count>()); },
                       .work = [] { canvas<line_count>().press_and_wait(Qt::Key_Return); },
                       .reference_name = "a letter",
                       .reference = [] { canvas<line_count>().press_and_wait(Qt::Key_X); }});
}
const AddBenchmark enter_10_000 = enter<10'000>("editing/Enter");
const AddBenchmark enter_100_000 = enter<100'000>("editing/Enter, 100,000 lines");
const AddBenchmark letters_10_000 = enter_in_letters<10'000>("editing/Enter, in letters");
const AddBenchmark letters_100_000 = enter_in_letters<100'000>("editing/the same, 100,000 lines");

// 1,000 lines that are pasted, taken back and made again.
class PastedLines {
 public:
  explicit PastedLines(const TypedEditor& editor) : editor_(editor) {}

  void bring_to(bool is_pasted) {
    editor_.take_focus();
    if (is_pasted_ != is_pasted) is_pasted ? paste() : undo();
  }
  void paste() {
    static const QString text = blocks(small_function, 1000);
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
                            .reference = [] { text_edit_lines().paste(); }});
const AddBenchmark undoing({.name = "editing/undo of that",
                            .prepare = [] { canvas_lines().bring_to(true); },
                            .work = [] { canvas_lines().undo(); },
                            .reference_name = "the paste",
                            .prepare_reference = [] { canvas_lines().bring_to(false); },
                            .reference = [] { canvas_lines().paste(); },
                            .at_most = 1});
const AddBenchmark redoing({.name = "editing/redo of that",
                            .prepare = [] { canvas_lines().bring_to(false); },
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

const AddBenchmark typing("editing/typed lines, saved", [] {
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
  std::printf("%-28s %9.3f ms of processor time, %.2f x QPlainTextEdit",
              "editing/typed lines, saved", time, time / reference);
  const bool good = keeps(time / reference, 1);
  std::puts("");
  return good;
});

// Half of 100,000 lines, from their marks to the painted canvas.
class ManyLines {
 public:
  explicit ManyLines(const QString& text)
      : widget_(new_canvas(text)), scene_(*widget_.canvas_scene()), text_(text) {}

  // False when a step takes too long.
  bool run(const char* name);

 private:
  struct Edit {
    const char* name;
    void (ManyLines::*prepare)();
    void (ManyLines::*edit)();
  };
  static const Edit edits[];

  LinePtr line(int number) const {
    return scene_.document().get_item_line_by_lineno_in_pyfile(number);
  }
  void mark() { scene_.highlighted_text().select({line(first), 0}, {line(last), 0}); }
  void select() {
    scene_.edit().leave();
    const QList<LinePtr>& lines =
        std::static_pointer_cast<LineColumn>(line(first)->upitem())->list0();
    const qsizetype start = lines.indexOf(line(first));
    scene_.selection().selected_item_lines = lines.sliced(start, lines.indexOf(line(last)) - start);
    scene_.set_posline(line(first));
  }
  void copy() {
    select();
    scene_.clipboard().copy_with_content_of_house();
    scene_.selection().clear();
    scene_.edit().enter({line(target), 0});
  }
  void drag() {
    select();
    scene_.placer().mouseMove_drag_handle();
  }

  void remove() { scene_.clipboard().delete_act(); }
  void cut() { scene_.clipboard().cut_itemss(); }
  void paste() { scene_.placer().paste_stored_item_lines(); }
  void indent() { scene_.placer().voice_indent(); }
  void drop() {
    scene_.placer().fangzhi_items_followed({get_uphouse(*line(target)), line(target), 0});
  }

  double ms(const std::function<void()>& step) {
    PaintWatch watch(widget_.canvas_view()->viewport());
    QElapsedTimer timer;
    timer.start();
    step();
    watch.wait();
    return double(timer.nsecsElapsed()) * 1e-6;
  }

  static constexpr int target = 1001;  // functions of five lines begin at each of them
  static constexpr int first = 25'001;
  static constexpr int last = 75'001;

  CanvasWidget& widget_;
  CanvasScene& scene_;
  const QString text_;
};

const ManyLines::Edit ManyLines::edits[] = {
    {"delete", &ManyLines::mark, &ManyLines::remove}, {"cut", &ManyLines::select, &ManyLines::cut},
    {"paste", &ManyLines::copy, &ManyLines::paste},   {"Tab", &ManyLines::mark, &ManyLines::indent},
    {"move", &ManyLines::drag, &ManyLines::drop},
};

bool ManyLines::run(const char* name) {
  constexpr double at_most = 500;
  bool good = true;
  for (const Edit& edit : edits) {
    (this->*edit.prepare)();
    const double time = ms([&] { (this->*edit.edit)(); });
    if (scene_.document().text() == text_) qFatal("%s did nothing", edit.name);
    (void)scene_.saving().finish_writing();
    const double undo_time = ms([&] { scene_.undo().undo(); });
    if (scene_.document().text() != text_) qFatal("%s is not undone", edit.name);
    (void)scene_.saving().finish_writing();
    std::printf("%-28s %9.3f ms to %s, %.3f ms to undo it", name, time, edit.name, undo_time);
    good = keeps(std::max(time, undo_time), at_most) && good;
    std::puts("");
  }
  return good;
}

AddBenchmark many_lines(const char* name, const QString& block, const QString& head = {},
                        const QString& tail = {}) {
  return AddBenchmark(name,
                      [=] { return ManyLines(head + blocks(block, 100'000) + tail).run(name); });
}
const AddBenchmark in_bracket =
    many_lines("editing/50,000 in a bracket", "    %1,\n", "values = [\n", "]\n");
const AddBenchmark in_function =
    many_lines("editing/50,000 in a function", "    a += %1\n", "def f(a):\n");
const AddBenchmark in_functions = many_lines("editing/50,000 in functions", small_function);

}  // namespace
