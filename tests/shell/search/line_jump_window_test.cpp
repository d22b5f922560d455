#include "shell/search/line_jump_window.h"

#include <QLineEdit>
#include <QMenu>
#include <QRandomGenerator>
#include <QScreen>
#include <QScrollBar>

#include "base/files.h"
#include "canvas/items/line_places.h"
#include "canvas/test_canvas.h"
#include "canvas/windows/canvas_menu.h"
#include "pointer.h"
#include "shell/search/search_canvas_view.h"
#include "test_registry.h"

namespace {

// 100 functions of 9 lines.
QString long_text() {
  QString text;
  for (int i = 0; i < 100; ++i) {
    text += QString("def harbour_%1(tide):\n").arg(i);
    for (int j = 0; j < 7; ++j) text += QString("    level_%1 = tide + %2\n").arg(j).arg(i);
    text += '\n';
  }
  return text;
}

QPoint bars(const QGraphicsView& view) {
  return {view.horizontalScrollBar()->value(), view.verticalScrollBar()->value()};
}

void activate(const QWidget& widget) {
  widget.window()->activateWindow();
  // A window also counts as active to the toolkit while another one of its own is.
  QTRY_COMPARE(QApplication::activeWindow(), widget.window());
}

void turn_wheel(QGraphicsView& view, int turn, Qt::KeyboardModifiers held = {}) {
  const QPointF place = view.viewport()->rect().center();
  QWheelEvent event(place, view.viewport()->mapToGlobal(place), {}, {0, turn}, {}, held,
                    Qt::NoScrollPhase, false);
  QCoreApplication::sendEvent(view.viewport(), &event);
}

// A canvas in its window, and small windows on it.
struct JumpTest : TestCanvas {
  JumpTest() : TestCanvas(long_text()) {
    host().state.always_show_lineno = true;
    widget.setWindowTitle("tide.py");
    widget.show();
  }

  void open(int number) { windows.show_subwindow(scene(), line(number)); }
  // In the order in which they were opened.
  static QList<SearchCanvasView*> jump_views() {
    QList<SearchCanvasView*> views;
    for (QWidget* widget : QApplication::allWidgets())
      if (auto* view = qobject_cast<SearchCanvasView*>(widget)) views += view;
    std::ranges::sort(views, {}, [](const QWidget* view) { return view->window()->x(); });
    return views;
  }
  static SearchCanvasView& jump_view() { return *jump_views().first(); }

  void click(QGraphicsView& in_view, int number) {
    activate(in_view);
    const LinePtr clicked = line(number);
    QTest::mouseClick(in_view.viewport(), Qt::LeftButton, {},
                      in_view.mapFromScene(clicked->right() - 1, clicked->top() + clicked->h / 2));
  }
  // The number of the line at the top of the small window.
  int top_line() {
    const LinePtr top = scene().line_at(jump_view().mapToScene(100, 8));
    return top ? top->codelineno_with_comment() : -1;
  }

  LineJumpWindows windows;
};

// What a user can do in either window. Gives its name.
QString act(QGraphicsView& view, QRandomGenerator& random) {
  using Action = QAbstractSlider::SliderAction;
  constexpr Qt::Key keys[] = {Qt::Key_X,         Qt::Key_Return, Qt::Key_Down,    Qt::Key_Tab,
                              Qt::Key_Backspace, Qt::Key_Z,      Qt::Key_QuoteDbl};
  activate(view);
  const auto any_place = [&] {
    return QPoint(random.bounded(view.width()), random.bounded(view.height()));
  };
  switch (random.bounded(10)) {
    case 0:
      turn_wheel(view, random.bounded(2) ? 120 : -120,
                 random.bounded(2) ? Qt::ControlModifier : Qt::NoModifier);
      return "wheel";
    case 4: {
      const QPoint from = any_place();
      drag(view, from, any_place(), Qt::MiddleButton);
      return "drag the canvas";
    }
    case 5: {
      const QPoint from = any_place();
      const Qt::KeyboardModifiers held = random.bounded(2) ? Qt::ShiftModifier : Qt::NoModifier;
      drag(view, from, any_place(), Qt::LeftButton, held);
      return held ? "drag lines" : "mark text";
    }
    case 6:
      view.setFocus();
      QTest::keyClicks(&view, "def f(a):");
      return "def f(a):";
    case 7:
      view.setFocus();
      QTest::keyClick(&view, Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
      return "redo";
    case 1:
      view.verticalScrollBar()->triggerAction(random.bounded(2) ? Action::SliderPageStepAdd
                                                                : Action::SliderSingleStepSub);
      return "scroll bar";
    case 2: {
      QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, any_place());
      return "click";
    }
  }
  const Qt::Key key = keys[random.bounded(int(std::size(keys)))];
  view.setFocus();
  QTest::keyClick(&view, key, key == Qt::Key_Z ? Qt::ControlModifier : Qt::NoModifier);
  return QKeySequence(key).toString();
}

// Nothing is left of what was painted before. Rounding may differ by one shade.
bool is_whole(QWidget& window) {
  const QImage seen = window.screen()->grabWindow(window.winId()).toImage();
  const QImage whole = window.grab().toImage().convertToFormat(seen.format());
  const auto is_near = [](uchar a, uchar b) { return std::abs(a - b) <= 1; };
  return seen.size() == whole.size() &&
         std::equal(seen.constBits(), seen.constBits() + seen.sizeInBytes(), whole.constBits(),
                    is_near);
}

}  // namespace

class LineJumpWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { QApplication::setCursorFlashTime(0); }

  void the_picture_stays_whole_in_both_windows_data() {
    QTest::addColumn<quint32>("seed");
    for (quint32 seed = 1; seed <= 6; ++seed) QTest::addRow("%u", seed) << seed;
  }

  void the_picture_stays_whole_in_both_windows() {
    QFETCH(quint32, seed);
    JumpTest test;
    test.open(300);
    QRandomGenerator random(seed);
    QStringList done;
    for (int step = 0; step < 60; ++step) {
      QGraphicsView* views[] = {&test.view(), &test.jump_view()};
      if (random.bounded(2)) std::swap(views[0], views[1]);
      const LinePtr seen = test.scene().line_at(views[1]->mapToScene(100, 0));
      const int place = seen ? views[1]->mapFromScene(0, seen->top()).y() : 0;
      done += act(*views[0], random) + (views[0] == &test.view() ? "" : " in the small window");
      const QString all_done = done.join(", ");
      QCoreApplication::processEvents();
      const int moved = is_on_canvas(seen) ? views[1]->mapFromScene(0, seen->top()).y() - place : 0;
      QVERIFY2(std::abs(moved) <= 1,  // zoomed places are rounded
               qPrintable("the other has moved: " + all_done));
      for (const QGraphicsView* view : views)
        QVERIFY2(QTest::qWaitFor([view] { return is_whole(*view->window()); }),
                 qPrintable(all_done));
    }
  }

  void a_view_moves_for_no_edit_that_moves_nothing_in_it() {
    JumpTest test;
    test.open(1);
    test.view().verticalScrollBar()->setValue(5000);
    const QPoint before = bars(test.view());
    const auto insert_line = [&test](SceneView& view, int number) {
      test.scene().canvas_view = &view;
      test.scene().document().insert_line(number, std::make_shared<CodeLine>("    x = 1"));
      test.scene().changed_layer_lists_check_subitems_and_boundary();
    };
    insert_line(test.view(), 3);
    insert_line(test.jump_view(), 890);
    QCOMPARE(bars(test.view()), before);
  }

  void numbers_lead_to_lines_while_another_is_in_edit() {
    JumpTest test;
    test.open(2);
    test.click(test.view(), 3);
    QCOMPARE(test.scene().edit().text_cursor()->line, test.line(3));
    const QPoint before = bars(test.view());
    struct {
      QString text;
      int top_line;
      bool is_refused = false;
    } const cases[] = {{"300", 300},    {" 4 ", 4},
                       {"0", 4, true},  {"901", 4, true},
                       {"-3", 4, true}, {"line", 4, true},
                       {"", 4, true},   {"289", 289},
                       {"2９０", 290},  {"99999999999", 290, true}};
    activate(test.jump_view());
    auto* input = test.jump_view().window()->findChild<QLineEdit*>();
    for (const auto& [text, top_line, is_refused] : cases) {
      input->setText(text);
      test.messages.clear();
      QTest::keyClick(input, Qt::Key_Return);
      QCOMPARE(test.top_line(), top_line);
      QCOMPARE(test.messages.size(), is_refused ? 1 : 0);
    }
    QCOMPARE(bars(test.view()), before);
  }

  void keys_work_in_the_window_and_scroll_no_other() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("tide.py");
    JumpTest test;
    test.scene().saving().take_file(path, long_text());
    test.open(300);
    const QPoint before = bars(test.view());
    test.click(test.jump_view(), 303);
    QTest::keyClicks(&test.jump_view(), "0 # low");
    for (int i = 0; i < 30; ++i) QTest::keyClick(&test.jump_view(), Qt::Key_Down);
    QVERIFY(test.top_line() > 300);
    QTest::keyClick(&test.jump_view(), Qt::Key_S, Qt::ControlModifier);
    QTRY_COMPARE(read_text(path).value_or(""), test.scene().document().text());
    QVERIFY(test.scene().document().text().contains("0 # low\n"));
    QTest::keyClick(&test.jump_view(), Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(test.scene().document().text(), long_text());
    QCOMPARE(bars(test.view()), before);
    QTest::keyClick(&test.jump_view(), Qt::Key_F, Qt::ControlModifier);
    QTRY_VERIFY(test.widget.isActiveWindow());
  }

  void undo_shows_its_change_where_it_was_asked_for() {
    JumpTest test;
    test.open(300);
    const QPoint before = bars(test.view());
    test.click(test.jump_view(), 303);
    QTest::keyClicks(&test.jump_view(), "0");
    test.scene().edit().leave();
    test.jump_view().verticalScrollBar()->setValue(0);
    QTest::keyClick(&test.jump_view(), Qt::Key_Z, Qt::ControlModifier);
    QVERIFY(test.jump_view().is_item_visible(*test.line(303)));
    QCOMPARE(bars(test.view()), before);
  }

  void commands_of_the_menu_mean_the_window_in_which_it_opened() {
    JumpTest test;
    test.open(300);
    const QPoint before = bars(test.view());
    test.click(test.jump_view(), 303);
    QVERIFY(test.scene().navigation().jump_to_pylineno(700));
    QVERIFY(test.jump_view().is_item_visible(*test.line(700)));
    QCOMPARE(bars(test.view()), before);

    test.widget.menu().show_context_menu();
    auto& menu = *test.widget.findChild<QMenu*>();
    for (QAction* action : menu.actions())
      if (action->text().startsWith("Search (ctrl+F)")) menu.setActiveAction(action);
    QTest::keyClick(&menu, Qt::Key_Return);
    QTRY_VERIFY(test.widget.isActiveWindow());
    QVERIFY(test.widget.is_searched());
  }

  void the_scroll_bar_moves_a_view_that_has_not_the_focus() {
    JumpTest test;
    test.open(300);
    test.click(test.view(), 3);
    QScrollBar& bar = *test.jump_view().verticalScrollBar();
    const int before = bar.value();
    QTest::mouseClick(&bar, Qt::LeftButton, {}, {bar.width() / 2, bar.height() - 5});
    QVERIFY(bar.value() > before);
  }

  void each_window_stands_beside_the_others_and_goes_with_its_canvas() {
    JumpTest test;
    auto other = std::make_unique<JumpTest>();
    test.open(1);
    test.open(300);
    test.windows.show_subwindow(other->scene(), other->line(20));
    const auto views = JumpTest::jump_views();
    QCOMPARE(views.size(), 3);
    const QPoint first = views[0]->window()->pos();
    QCOMPARE(views[1]->window()->pos() - first, QPoint(100, 50));
    QCOMPARE(views[2]->window()->pos() - first, QPoint(200, 100));
    QCOMPARE(views[1]->window()->windowTitle(), "tide.py: harbour_33");

    other.reset();
    QTRY_COMPARE(JumpTest::jump_views().size(), 2);
    QTest::keyClick(views[0], Qt::Key_Escape);
    QTRY_COMPARE(JumpTest::jump_views().size(), 1);
    QVERIFY(test.view().fix_pos);
    views[1]->window()->close();
    QTRY_VERIFY(!test.view().fix_pos);
  }
};

const AddTest<LineJumpWindowTest> add("line_jump_window_test");
#include "line_jump_window_test.moc"
