#include <QGraphicsSceneMouseEvent>
#include <QScrollBar>

#include "canvas/document/document_check.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/test_canvas.h"
#include "pointer.h"
#include "test_registry.h"

namespace {

using Cursor = LineCursor;

// With a class whose method stands in a house of its own.
const QString code =
    "first = 1\n"
    "def total(a, b):\n"
    "    both = a\n"
    "    return both + b\n"
    "last = total(first, 2)\n"
    "class Sum:\n"
    "    def of(self):\n"
    "        return 3\n"
    "    size = 4\n";

// Line 3, for which the name line of a house can stand as -3.
struct Place {
  int line;
  int index;
};

struct NotedMarks : WordHelpers {
  void marked_text_changed(CanvasScene&) override { ++changes; }
  int changes = 0;
};

struct UsedCanvas : TestCanvas {
  explicit UsedCanvas(const QString& text = code) : TestCanvas(text) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    view().setFocus();
  }

  QWidget* viewport() { return view().viewport(); }
  LinePtr line_of(const Place& place) {
    return place.line < 0 ? line(-place.line)->house()->name_line() : line(place.line);
  }
  QPoint point(const Place& place) {
    const LinePtr line = line_of(place);
    return view().mapFromScene(
        QPointF(x_in_line(*line, place.index) + 1, row_of(*line).center().y()));
  }
  void click(const QPoint& place, Qt::KeyboardModifiers keys = {},
             Qt::MouseButton button = Qt::LeftButton) {
    QTest::mouseClick(viewport(), button, keys, place);
  }
  void press_keys(const QString& keys) {
    for (const QKeySequence& key : QKeySequence::listFromString(keys))
      QTest::keyClick(&view(), key[0].key(), key[0].keyboardModifiers());
  }

  // How often the window heard of another marked text.
  int changes_by(const std::function<void()>& act) {
    QCoreApplication::processEvents();
    marks.changes = 0;
    act();
    QCoreApplication::processEvents();
    return marks.changes;
  }

  // Across lines, or within one.
  QString marked_text() {
    if (scene().inhighlight()) return scene().highlighted_text().text();
    const CanvasCodeLineItem* item = scene().edit().in_edit_text_item;
    return item ? item->textCursor().selectedText() : QString();
  }
  QList<int> selected_lines() {
    QList<int> numbers;
    for (const LinePtr& line : scene().selection().selected_item_lines) {
      const LinePtr header = line->line_mapping();
      numbers += header ? -header->codelineno_with_comment() : line->codelineno_with_comment();
    }
    std::ranges::sort(numbers);
    return numbers;
  }

  NotedMarks marks;

 private:
  WordHelpers& word_helpers() override { return marks; }
};

}  // namespace

class MarkingTest : public QObject {
  Q_OBJECT
 private slots:
  void dragging_marks_text_that_can_be_taken_out_data() {
    QTest::addColumn<Place>("from");
    QTest::addColumn<Place>("to");
    QTest::addColumn<QString>("marked");
    QTest::addColumn<QString>("rest");
    const auto row = [](const char* name, Place from, Place to, const char* marked,
                        const QString& rest) {
      QTest::newRow(name) << from << to << QString(marked) << rest;
    };
    const QString from_class = code.sliced(code.indexOf("class"));
    row("within a line", {1, 0}, {1, 5}, "first", " = 1\n" + code.sliced(10));
    row("joins the rests", {3, 2}, {4, 6}, "th = a\n    return",
        "first = 1\ndef total(a, b):\n    bo both + b\nlast = total(first, 2)\n" + from_class);
    row("backwards", {4, 6}, {3, 2}, "th = a\n    return",
        "first = 1\ndef total(a, b):\n    bo both + b\nlast = total(first, 2)\n" + from_class);
    row("whole lines", {3, 0}, {4, 99}, "    both = a\n    return both + b",
        "first = 1\ndef total(a, b):\n    \nlast = total(first, 2)\n" + from_class);
    row("a function between", {1, 5}, {5, 4},
        " = 1\ndef total(a, b):\n    both = a\n    return both + b\nlast",
        "first = total(first, 2)\n" + from_class);
    row("from its name on", {-2, 4}, {3, 4}, "total(a, b):\n    both",
        "first = 1\ndef  = a\n    return both + b\nlast = total(first, 2)\n" + from_class);
    row("up to the name of a function that is marked already", {1, 0}, {-2, 0},
        code.chopped(1).toUtf8(), "\n");
    row("up to a function that stands above", {5, 0}, {-2, 0},
        code.sliced(code.indexOf("last")).chopped(1).toUtf8(),
        code.first(code.indexOf("last")) + '\n');
  }

  void dragging_marks_text_that_can_be_taken_out() {
    QFETCH(Place, from);
    QFETCH(Place, to);
    UsedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    drag(canvas.view(), canvas.point(from), canvas.point(to));
    QTEST(canvas.marked_text(), "marked");
    const auto cursor = scene.edit().text_cursor();
    QCOMPARE(cursor->line, canvas.line_of(to));
    QCOMPARE(cursor->index, std::min(to.index, int(cursor->line->text_find().size())));
    canvas.press_keys("Backspace");
    QTEST(scene.document().text(), "rest");
    QCOMPARE(canvas.marked_text(), "");
    scene.edit().leave();
    QCOMPARE(fault_of(scene.document()), "");
    canvas.press_keys("Ctrl+Z");
    QCOMPARE(scene.document().text(), code);
  }

  void keys_mark_text_and_end_the_marking_data() {
    QTest::addColumn<Place>("start");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("marked");
    QTest::addColumn<Place>("end");
    const auto row = [](const char* name, Place start, const char* keys, const char* marked,
                        Place end) {
      QTest::newRow(name) << start << QString(keys) << QString(marked) << end;
    };
    row("down", {3, 2}, "Shift+Down", "th = a\n    re", {4, 2});
    row("down and back", {3, 2}, "Shift+Down; Shift+Up", "", {3, 2});
    row("up", {4, 2}, "Shift+Up", "th = a\n    re", {3, 2});
    row("right over the border", {3, 7}, "Shift+Right; Shift+Right; Shift+Right", "a\n    r",
        {4, 1});
    row("left over the border", {4, 1}, "Shift+Left; Shift+Left; Shift+Left", "a\n    r", {3, 7});
    row("down and to the end", {3, 2}, "Shift+Down; Shift+End", "th = a\n    return both + b",
        {4, 15});
    row("up past a short line", {4, 12}, "Shift+Up; Shift+Up",
        " b):\n    both = a\n    return both ", {-2, 12});
    row("behind typed blanks", {3, 0}, "Space; Shift+Down", "     both = a\n    r", {4, 1});
    row("up from the first line", {1, 3}, "Shift+Up", "fir", {1, 0});
    row("all", {3, 2}, "Ctrl+A", "*", {3, 2});
    row("left ends it", {3, 2}, "Shift+Down; Left", "", {3, 2});
    row("right ends it", {3, 2}, "Shift+Down; Right", "", {4, 2});
    row("up ends it", {3, 2}, "Shift+Down; Up", "", {3, 2});
    row("Escape ends it", {3, 2}, "Shift+Down; Esc", "", {4, 2});
  }

  void keys_mark_text_and_end_the_marking() {
    QFETCH(Place, start);
    QFETCH(QString, keys);
    QFETCH(QString, marked);
    QFETCH(Place, end);
    UsedCanvas canvas;
    canvas.click(canvas.point(start));
    canvas.press_keys(keys);
    QCOMPARE(canvas.marked_text() + (marked == "*" ? "\n" : ""), marked == "*" ? code : marked);
    const auto cursor = canvas.scene().edit().text_cursor();
    QVERIFY(cursor);
    QCOMPARE(cursor->line, canvas.line_of(end));
    QCOMPARE(cursor->index, end.index);
  }

  void what_is_typed_replaces_marked_text() {
    UsedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    const auto type = [&](const std::function<void()>& keys) {
      drag(canvas.view(), canvas.point({3, 2}), canvas.point({4, 6}));
      keys();
      const QString text = scene.document().text();
      canvas.press_keys("Ctrl+Z; Ctrl+Z; Ctrl+Z");
      return text.split('\n').mid(2, 2).join('|');
    };
    QCOMPARE(type([&] { QTest::keyClicks(&canvas.view(), "xy"); }),
             "    boxy both + b|last = total(first, 2)");
    QCOMPARE(type([&] { canvas.press_keys("Return"); }), "    bo|    both + b");
    QCOMPARE(type([&] {
               QInputMethodEvent event;
               event.setCommitString("中");
               QCoreApplication::sendEvent(&canvas.view(), &event);
             }),
             "    bo中 both + b|last = total(first, 2)");
    QCOMPARE(scene.document().text(), code);
  }

  void the_window_hears_once_of_each_change_of_the_mark() {
    const std::pair<const char*, std::function<void(UsedCanvas&)>> acts[] = {
        {"typing", [](UsedCanvas& canvas) { QTest::keyClicks(&canvas.view(), "ab"); }},
        {"an input method",
         [](UsedCanvas& canvas) {
           QInputMethodEvent event;
           event.setCommitString("中");
           QCoreApplication::sendEvent(&canvas.view(), &event);
         }},
        {"Escape and Left", [](UsedCanvas& canvas) { canvas.press_keys("Esc; Left"); }},
        {"Down", [](UsedCanvas& canvas) { canvas.press_keys("Down"); }},
        {"a click",
         [](UsedCanvas& canvas) {
           canvas.click(canvas.point({5, 3}));
         }},
        {"undo", [](UsedCanvas& canvas) { canvas.scene().undo().undo(); }},
        {"a new text",
         [](UsedCanvas& canvas) { canvas.scene().create_canvas_scene_content_from_py("x\n"); }},
    };
    const std::pair<const char*, std::function<void(UsedCanvas&)>> marks[] = {
        {"keys in a line", [](UsedCanvas& canvas) { canvas.press_keys("Shift+Left"); }},
        {"keys across lines", [](UsedCanvas& canvas) { canvas.press_keys("Shift+Down"); }},
        {"two clicks",
         [](UsedCanvas& canvas) {
           QTest::mouseDClick(canvas.viewport(), Qt::LeftButton, {}, canvas.point({1, 3}));
         }},
        {"the mouse in a line",
         [](UsedCanvas& canvas) {
           drag(canvas.view(), canvas.point({1, 0}), canvas.point({1, 5}));
         }},
        {"the mouse across lines",
         [](UsedCanvas& canvas) {
           drag(canvas.view(), canvas.point({3, 2}), canvas.point({4, 6}));
         }},
    };
    for (const auto& [mark_name, mark] : marks) {
      for (const auto& [name, act] : acts) {
        UsedCanvas canvas;
        canvas.click(canvas.point({1, 5}));
        QTest::keyClicks(&canvas.view(), "x");
        const auto changes = [&canvas](const auto& step) {
          return canvas.changes_by([&] { step(canvas); });
        };
        const QByteArray row = QByteArray(mark_name) + ", " + name;
        QVERIFY2(changes(mark) == 1, row);
        QVERIFY2(changes(act) == 1, row);
        QVERIFY2(changes(act) == 0, row);
      }
    }
  }

  void marked_text_tells_its_room_on_the_screen() {
    UsedCanvas canvas;
    const auto room = [&canvas] {
      const auto on_screen = marked_room_on_screen(canvas.scene());
      return on_screen ? on_screen->translated(-canvas.viewport()->mapToGlobal(QPoint())) : QRect();
    };
    const int height = int(canvas.line(1)->h);
    QCOMPARE(room(), QRect());
    drag(canvas.view(), canvas.point({1, 2}), canvas.point({1, 5}));
    QVERIFY(room().contains(canvas.point({1, 3})));
    QVERIFY(!room().contains(canvas.point({1, 8})));
    QVERIFY(std::abs(room().height() - height) < 4);
    drag(canvas.view(), canvas.point({3, 2}), canvas.point({4, 6}));
    QVERIFY(room().contains(canvas.point({3, 3})) && room().contains(canvas.point({4, 1})));
    QVERIFY(std::abs(room().height() - 2 * height) < 4);

    UsedCanvas long_canvas(QString("x\n").repeated(1000));
    long_canvas.click(long_canvas.point({1, 0}));
    long_canvas.press_keys("Shift+Down");
    long_canvas.view().verticalScrollBar()->setValue(5000);
    QVERIFY(!marked_room_on_screen(long_canvas.scene()));
  }

  void presses_select_lines() {
    UsedCanvas canvas;
    const auto select = [&](int line) {
      canvas.click(canvas.point({line, 2}), Qt::ControlModifier);
    };
    const auto press_right = [&](const Place& place) {
      canvas.click(canvas.point(place), {}, Qt::RightButton);
    };
    using Lines = QList<int>;
    select(3);
    select(5);
    QCOMPARE(canvas.selected_lines(), Lines({3, 5}));
    select(4);
    QTest::mouseDClick(canvas.viewport(), Qt::LeftButton, Qt::ControlModifier,
                       canvas.point({4, 2}));
    QCOMPARE(canvas.selected_lines(), Lines({3, 5}));
    select(3);
    QCOMPARE(canvas.selected_lines(), Lines({5}));
    press_right({5, 1});
    QCOMPARE(canvas.selected_lines(), Lines({5}));
    const QPoint beside = canvas.point({1, 9}) + QPoint(60, 0);
    drag(canvas.view(), beside, canvas.point({3, 4}), Qt::LeftButton, Qt::ControlModifier);
    QCOMPARE(canvas.selected_lines(), Lines({-2, 1, 2, 3, 5, 6}));
    press_right({4, 1});
    QCOMPARE(canvas.selected_lines(), Lines({4}));
    canvas.click(canvas.point({1, 1}));
    QCOMPARE(canvas.selected_lines(), Lines());

    drag(canvas.view(), canvas.point({3, 2}), canvas.point({4, 6}));
    press_right({4, 3});
    QCOMPARE(canvas.marked_text(), "th = a\n    return");
    QCOMPARE(canvas.selected_lines(), Lines());
    press_right({4, 12});
    QCOMPARE(canvas.marked_text(), "");
    QCOMPARE(canvas.selected_lines(), Lines({4}));
  }

  void with_shift_a_click_marks_text_and_a_drag_moves_lines() {
    UsedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    canvas.click(canvas.point({3, 2}));
    canvas.click(canvas.point({4, 6}), Qt::ShiftModifier);
    QCOMPARE(canvas.marked_text(), "th = a\n    return");
    canvas.click(canvas.point({3, 4}), Qt::ShiftModifier);
    QCOMPARE(canvas.marked_text(), "th");

    const QPoint last = canvas.point({5, 3});
    const QPoint above_first = canvas.point({1, 3}) - QPoint(0, 8);
    QTest::mousePress(canvas.viewport(), Qt::LeftButton, Qt::ShiftModifier, last);
    move_pointer(canvas.view(), above_first, Qt::LeftButton, Qt::ShiftModifier);
    QCOMPARE(scene.placer().items_followed, QList{canvas.line(5)});
    canvas.press_keys("Esc");
    QTest::mouseRelease(canvas.viewport(), Qt::LeftButton, Qt::ShiftModifier, above_first);
    QCOMPARE(scene.document().text(), code);

    QTest::mousePress(canvas.viewport(), Qt::LeftButton, Qt::ShiftModifier, last);
    move_pointer(canvas.view(), above_first, Qt::LeftButton, Qt::ShiftModifier);
    canvas.click(above_first, Qt::ShiftModifier, Qt::MiddleButton);  // changes nothing
    QTest::mouseRelease(canvas.viewport(), Qt::LeftButton, Qt::ShiftModifier, above_first);
    QVERIFY(scene.document().text().startsWith("last = total(first, 2)\nfirst = 1\ndef total"));
    QVERIFY(scene.placer().items_followed.isEmpty());
    canvas.press_keys("Ctrl+Z");
    QCOMPARE(scene.document().text(), code);
  }

  void a_press_places_pending_lines_or_gives_them_up() {
    UsedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    scene.placer().take_text("new = 1\n");
    canvas.click(canvas.point({1, 3}), {}, Qt::RightButton);
    QVERIFY(scene.pointer().right_cancel);
    QVERIFY(scene.placer().items_followed.isEmpty());
    QCOMPARE(scene.document().text(), code);
    scene.placer().take_text("new = 1\n");
    canvas.click(canvas.point({1, 3}) + QPoint(0, 6));
    QVERIFY(!scene.pointer().right_cancel);
    QVERIFY(scene.document().text().startsWith("first = 1\nnew = 1\ndef total"));
  }

  void the_name_at_the_text_cursor_is_marked_elsewhere() {
    UsedCanvas canvas;
    CanvasScene& scene = canvas.scene();
    const auto places = [&] {
      QStringList found;
      for (const auto& [line, start, end] : scene.search().searched_item_lines_info_at_press)
        found += QString("%1:%2-%3").arg(line->codelineno_with_comment()).arg(start).arg(end);
      return found.join(' ');
    };
    canvas.click(canvas.point({3, 2}));
    QTRY_COMPARE(places(), "4:7-11");
    canvas.click(canvas.point({1, 5}));
    QTRY_COMPARE(places(), "5:13-18");
    QTest::keyClicks(&canvas.view(), "x");
    QCOMPARE(places(), "");
    canvas.click(canvas.point({2, 1}));  // a keyword
    QCoreApplication::processEvents();
    QCOMPARE(places(), "");
    canvas.click(canvas.point({-2, 5}));
    QTRY_COMPARE(places(), "2:4-9 5:7-12");
    scene.edit().leave();
    QTRY_COMPARE(places(), "");
  }

  // The program goes on after an error that nobody has expected.
  void the_mouse_still_works_after_an_error() {
    TestCanvas canvas(code);
    QGraphicsSceneMouseEvent event(QEvent::GraphicsSceneMouseMove);
    ScenePointer& pointer = canvas.scene().pointer();
    QVERIFY_THROWS_EXCEPTION(std::bad_alloc, pointer.move(&event, [] { throw std::bad_alloc(); }));
    bool is_handled = false;
    pointer.move(&event, [&is_handled] { is_handled = true; });
    QVERIFY(is_handled);
  }

  void a_drag_can_begin_where_no_line_is_in_sight() {
    UsedCanvas canvas;
    canvas.scene().setSceneRect(0, 0, 5000, 5000);
    canvas.view().verticalScrollBar()->setValue(4000);
    QTest::mousePress(canvas.viewport(), Qt::LeftButton, {}, {100, 100});
    move_pointer(canvas.view(), {200, 200}, Qt::LeftButton);
    canvas.view().verticalScrollBar()->setValue(0);
    QTest::mouseRelease(canvas.viewport(), Qt::LeftButton, {}, {200, 200});
    QCOMPARE(canvas.marked_text(), "");
  }

  void the_view_scrolls_while_the_pointer_is_held_beyond_its_edge() {
    QString text;
    for (int i = 1; i <= 60; ++i) text += QString("value_%1 = %1\n").arg(i);
    UsedCanvas canvas(text);
    const QPoint start = canvas.point({3, 0});
    QTest::mousePress(canvas.viewport(), Qt::LeftButton, {}, start);
    move_pointer(canvas.view(), QPoint(start.x(), canvas.viewport()->height() + 60),
                 Qt::LeftButton);
    const auto last_number = [&] {
      const auto& ranges = canvas.scene().highlighted_text().ranges();
      return ranges.isEmpty() ? 0 : ranges.last().line->codelineno_with_comment();
    };
    QTRY_COMPARE(last_number(), 60);
    QCOMPARE(canvas.scene().highlighted_text().ranges().first().line, canvas.line(3));
    QTest::mouseRelease(canvas.viewport(), Qt::LeftButton, {}, start);
  }
};

const AddTest<MarkingTest> add("marking_test");
#include "marking_test.moc"
