#include "canvas/marks/traced_lines.h"

#include "canvas/drawing/canvas_colors.h"
#include "canvas/marks/test_line_marks.h"
#include "test_registry.h"

namespace {

QList<int> executed_linenos(TestCanvas& canvas) {
  QList<int> linenos;
  for (const LinePtr& line : canvas.scene().document().item_line_list_as_codelineno())
    if (shows(canvas, *line, executed_color)) linenos += line->codelineno_with_comment();
  return linenos;
}

}  // namespace

class TracedLinesTest : public QObject {
  Q_OBJECT
 private slots:
  void lines_that_ran_are_marked_as_long_as_they_are_the_same() {
    using Step = std::function<void(TestCanvas&)>;
    const Step nothing = [](TestCanvas&) {};
    const struct {
      const char* name;
      Step before_run;
      Step before_reports;
      Step afterwards;
      QList<int> marked;
    } cases[] = {
        {"nothing is edited", nothing, nothing, nothing, {1, 2, 3}},
        {"a line comes in during the run",
         nothing,
         [](auto& canvas) { insert_above(canvas, 1); },
         nothing,
         {2, 3, 4}},
        {"a line comes in afterwards",
         nothing,
         nothing,
         [](auto& canvas) { insert_above(canvas, 2); },
         {1, 3, 4}},
        {"a line changes before it has run",
         nothing,
         [](auto& canvas) { change(canvas, 3); },
         nothing,
         {1, 2}},
        {"a line changes afterwards",
         nothing,
         nothing,
         [](auto& canvas) { change(canvas, 1); },
         {2, 3}},
        {"and has its text again",
         nothing,
         nothing,
         [](auto& canvas) { change(canvas, 1), undo(canvas); },
         {1, 2, 3}},
        {"an older text comes back",
         [](auto& canvas) { change(canvas, 1); },
         nothing,
         undo,
         {2, 3}},
        {"a line goes", nothing, [](auto& canvas) { remove(canvas, 1); }, nothing, {1, 2}},
        {"a function goes and comes back",
         nothing,
         [](auto& canvas) { remove(canvas, 2); },
         undo,
         {1, 2, 3}},
        {"another text is read",
         nothing,
         [](auto& canvas) {
           canvas.scene().create_canvas_scene_content_from_py("new = 0\n" + code_with_function);
         },
         nothing,
         {}},
        {"all marks are removed",
         nothing,
         nothing,
         [](auto& canvas) { canvas.scene().traced_lines().set_executed_linenos({}); },
         {}},
    };
    for (const auto& each : cases) {
      TestCanvas canvas(code_with_function);
      each.before_run(canvas);
      canvas.scene().traced_lines().set_executed_linenos({});
      each.before_reports(canvas);
      canvas.scene().traced_lines().set_executed_linenos({1});
      canvas.scene().traced_lines().set_executed_linenos({-1, 0, 1, 2, 3, 99});
      each.afterwards(canvas);
      QVERIFY2(executed_linenos(canvas) == each.marked, each.name);
    }
  }

  void a_file_opened_during_the_run_is_marked() {
    TestCanvas canvas(code_with_function);
    canvas.scene().traced_lines().set_executed_linenos({1, 5});
    QCOMPARE(executed_linenos(canvas), QList({1, 5}));
  }

  void a_trace_stop_stays_with_its_line() {
    TestCanvas canvas(code_with_function);
    CanvasScene& scene = canvas.scene();
    scene.traced_lines().add_trace_stop_line();  // no line is current
    for (const int number : {4, 0, 3, 4}) {
      scene.posline = canvas.line(number);
      scene.traced_lines().add_trace_stop_line();
    }
    QCOMPARE(scene.traced_lines().trace_linenos(), QList({3, 4}));
    insert_above(canvas, 1);
    change(canvas, 4);
    QCOMPARE(scene.traced_lines().trace_linenos(), QList({4, 5}));
    remove(canvas, 4);
    QCOMPARE(scene.traced_lines().trace_linenos(), QList({4}));
    remove(canvas, 3);  // the function
    QCOMPARE(scene.traced_lines().trace_linenos(), QList<int>());
    undo(canvas);
    undo(canvas);
    QCOMPARE(scene.traced_lines().trace_linenos(), QList({4, 5}));
    scene.posline = canvas.line(4);
    scene.traced_lines().remove_trace_stop_line();
    QCOMPARE(scene.traced_lines().trace_linenos(), QList({5}));
  }

  void both_lines_of_a_header_have_its_stop() {
    TestCanvas canvas(code_with_function);
    CanvasScene& scene = canvas.scene();
    const LinePtr header = canvas.line(2);
    const LinePtr name_line = header->house()->name_line();
    scene.posline = name_line;
    scene.traced_lines().add_trace_stop_line();
    QCOMPARE(scene.traced_lines().trace_linenos(), QList({2}));
    for (const LinePtr& line : {header, name_line}) QVERIFY(shows(canvas, *line, note_color));
    scene.posline = header;
    scene.traced_lines().remove_trace_stop_line();
    QVERIFY(!shows(canvas, *name_line, note_color));
  }
};

const AddTest<TracedLinesTest> add("traced_lines_test");
#include "traced_lines_test.moc"
