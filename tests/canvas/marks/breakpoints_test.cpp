#include "canvas/marks/breakpoints.h"

#include "canvas/drawing/canvas_colors.h"
#include "canvas/marks/test_line_marks.h"
#include "canvas/search/scene_navigation.h"
#include "test_registry.h"

namespace {

struct DebuggedCanvas : TestCanvas {
  DebuggedCanvas() : TestCanvas(code_with_function) {}

  void set_breakpoint(const LinePtr& line) {
    scene().posline = line;
    scene().breakpoints().set_breakpoint();
  }
  bool check_debugpy_started() override { return has_program; }
  void breakpoints_changed(CanvasScene& scene) override {
    in_force = scene.breakpoints().breakpoint_linenos();
    file = scene.pyfile_path;
  }
  QList<LinePtr> lines_with(QRgb color) {
    QList<LinePtr> lines = scene().document().item_line_list_as_codelineno();
    if (const HousePtr house = line(2)->house()) lines += house->name_line();
    lines.removeIf([&](const LinePtr& line) { return !shows(*this, *line, color); });
    return lines;
  }

  bool has_program = false;
  QList<int> in_force;
  QString file;  // in which they are
};

}  // namespace

class BreakpointsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_program_hears_of_each_change_by_its_own_numbers() {
    DebuggedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    const QList<int>& in_force = canvas.in_force;
    scene.breakpoints().set_breakpoint();  // no line is current
    canvas.set_breakpoint(canvas.line(0));
    canvas.set_breakpoint(canvas.line(5));
    canvas.set_breakpoint(canvas.line(3));
    QCOMPARE(in_force, QList({3, 5}));
    insert_above(canvas, 1);
    QCOMPARE(scene.breakpoints().breakpoint_linenos(), QList({4, 6}));

    scene.breakpoints().begin_run();
    insert_above(canvas, 1);
    canvas.set_breakpoint(canvas.line(1));  // the program doesn't have it
    canvas.set_breakpoint(canvas.line(6));
    QCOMPARE(in_force, QList({4, 5, 6}));
    remove(canvas, 6);
    QCOMPARE(in_force, QList({4, 6}));
    remove(canvas, 4);  // the function
    QCOMPARE(in_force, QList({6}));
    undo(canvas);
    undo(canvas);
    QCOMPARE(in_force, QList({4, 5, 6}));
    scene.posline = canvas.line(6);
    scene.breakpoints().cancel_breakpoint();
    QCOMPARE(in_force, QList({4, 6}));
    scene.breakpoints().begin_run();
    QCOMPARE(scene.breakpoints().breakpoint_linenos(), QList({1, 5, 7}));
  }

  void another_text_has_no_line_of_the_program() {
    DebuggedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    scene.breakpoints().begin_run();
    canvas.set_breakpoint(canvas.line(3));
    QVERIFY(scene.breakpoints().show_pause(3));
    scene.create_canvas_scene_content_from_py("new = 0\n" + code_with_function);
    QCOMPARE(canvas.in_force, QList<int>());
    QCOMPARE(scene.breakpoints().pause_line, nullptr);
    canvas.set_breakpoint(canvas.line(3));
    QCOMPARE(canvas.in_force, QList<int>());
    QCOMPARE(scene.breakpoints().show_pause(3), nullptr);

    scene.breakpoints().begin_run();
    canvas.set_breakpoint(canvas.line(1));
    QCOMPARE(canvas.in_force, QList({1, 3}));
    scene.pyfile_path = "a.py";
    scene.clear();
    QCOMPARE(canvas.in_force, QList<int>());
    QCOMPARE(canvas.file, "a.py");
  }

  void both_lines_of_a_header_show_its_breakpoint_and_the_pause() {
    DebuggedCanvas canvas;
    const LinePtr header = canvas.line(2);
    const QList<LinePtr> both = {header, header->house()->name_line()};
    canvas.set_breakpoint(both[1]);
    QCOMPARE(canvas.in_force, QList({2}));
    QCOMPARE(canvas.lines_with(breakpoint_color), both);
    QCOMPARE(canvas.scene().breakpoints().show_pause(2), header);
    QCOMPARE(canvas.lines_with(match_color), both);
    canvas.scene().posline = header;
    canvas.scene().breakpoints().cancel_breakpoint();
    QCOMPARE(canvas.lines_with(breakpoint_color), QList<LinePtr>());
  }

  void a_pause_is_the_only_line_that_looks_like_one() {
    DebuggedCanvas canvas;
    canvas.scene().navigation().jump_to_line(canvas.line(1));
    QCOMPARE(canvas.lines_with(match_color), QList{canvas.line(1)});
    canvas.scene().breakpoints().show_pause(5);
    QCOMPARE(canvas.lines_with(match_color), QList{canvas.line(5)});
  }

  void the_pause_is_at_the_line_that_the_program_means() {
    for (const bool is_open_at_start : {true, false}) {
      DebuggedCanvas canvas;
      Breakpoints& breakpoints = canvas.scene().breakpoints();
      canvas.has_program = !is_open_at_start;
      if (is_open_at_start)
        breakpoints.begin_run();
      else
        canvas.scene().create_canvas_scene_content_from_py(code_with_function);
      insert_above(canvas, 1);
      const LinePtr line = canvas.line(4);
      QCOMPARE(breakpoints.show_pause(3), line);
      QCOMPARE(canvas.lines_with(match_color), QList({line}));
      for (const int lineno : {0, -1, 99}) {
        QCOMPARE(breakpoints.show_pause(lineno), nullptr);
        QCOMPARE(canvas.lines_with(match_color), QList<LinePtr>());
      }
      remove(canvas, 4);
      QCOMPARE(breakpoints.show_pause(3), nullptr);
    }
  }
};

const AddTest<BreakpointsTest> add("breakpoints_test");
#include "breakpoints_test.moc"
