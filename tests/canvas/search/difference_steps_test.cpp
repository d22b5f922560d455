#include "canvas/search/difference_steps.h"

#include "canvas/editing/scene_pointer.h"
#include "canvas/editing/text_change.h"
#include "canvas/search/compared_places.h"
#include "canvas/search/searched_canvas.h"
#include "test_registry.h"

namespace {

const QString old_code = "a = 1\nb = 2\nc = 3\nd = 4\ne = 5\n";
const QString new_code = "a = 10\nb = 2\nc = 30\nd = 4\ne = 50\n";

struct ComparedCanvas : SearchedCanvas {
  explicit ComparedCanvas(const QString& text = old_code) : SearchedCanvas(text) {}

  void compare(const QString& text = new_code) { bar().open_comparison(text); }
  bool can_replace() {
    int enabled = replace_line().isEnabled();
    for (const QPushButton* button : bar().findChildren<QPushButton*>())
      enabled += button->text().startsWith("Replace") && button->isEnabled();
    return enabled == 3;
  }
  bool is_compared() { return scene().in_compare_content(); }
  // As the file counts, with the place in the line.
  QString cursor() {
    const auto cursor = scene().edit().text_cursor();
    return cursor ? QString("%1:%2").arg(cursor->line->codelineno_with_comment()).arg(cursor->index)
                  : QString();
  }
};

}  // namespace

class DifferenceStepsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_bar_leads_through_the_differences() {
    ComparedCanvas canvas;
    canvas.compare();
    QVERIFY(canvas.search_line().hasFocus());
    QCOMPARE(canvas.count(), "1 of 3 differences");
    QVERIFY(!canvas.can_replace());
    canvas.click("↓");
    QCOMPARE(canvas.count(), "2 of 3 differences");
    canvas.press("Return");
    QCOMPARE(canvas.count(), "3 of 3 differences");
    canvas.press("Return");
    QCOMPARE(canvas.count(), "1 of 3 differences");
    canvas.click("↑");
    QCOMPARE(canvas.count(), "3 of 3 differences");
    QCOMPARE(canvas.scene().compare().shown_difference()->line, canvas.line(5));
    canvas.bar().replace_all_searched_text();  // can be said
    QCOMPARE(canvas.text(), old_code);
  }

  void control_enter_accepts_wherever_the_keyboard_is_data() {
    QTest::addColumn<QString>("place");
    QTest::addColumn<QString>("key");
    for (const char* place : {"search line", "code line", "suggestion", "canvas", "other window"})
      for (const char* key : {"Ctrl+Return", "Ctrl+Enter"})
        QTest::addRow("%s, %s", place, key) << QString(place) << QString(key);
  }
  void control_enter_accepts_wherever_the_keyboard_is() {
    QFETCH(QString, place);
    QFETCH(QString, key);
    ComparedCanvas canvas;
    canvas.compare();
    canvas.search_line().setText("b");  // which is not searched
    if (place != "search line") canvas.view().setFocus();
    if (place == "code line" || place == "suggestion")
      canvas.scene().edit().enter({canvas.line(2), 5});
    if (place == "suggestion") canvas.suggest("0");
    QCOMPARE(canvas.scene().suggestion().is_shown(), place == "suggestion");
    SceneView other(nullptr);
    other.setScene(&canvas.scene());
    if (place == "other window") {
      other.show();
      other.activateWindow();
      QVERIFY(QTest::qWaitForWindowActive(&other));
    }
    const QKeyCombination keys = QKeySequence(key)[0];
    QTest::keyClick(QApplication::focusWidget(), keys.key(), keys.keyboardModifiers());
    QCOMPARE(canvas.text(), "a = 10\nb = 2\nc = 3\nd = 4\ne = 5\n");
    QCOMPARE(canvas.count(), "1 of 2 differences");

    canvas.press("Ctrl+Z");
    QCOMPARE(canvas.text(), old_code);
    QCOMPARE(canvas.search_line().text(), "b");
    QTRY_COMPARE(canvas.count(), "1 of 3 differences");
  }

  void a_click_decides_which_difference_is_accepted_data() {
    QTest::addColumn<Qt::MouseButton>("button");
    QTest::addColumn<QPointF>("place");  // in rows and from the text's beginning
    QTest::addColumn<QString>("accepted");
    const QString first = "a = 10\na += 1\na += 2\nb = 2\nc = 3\nd = 4  # wide enough\ne = 5\n";
    const QString second = "a = 1\nb = 2\nc = 30\nd = 4  # wide enough\ne = 5\n";
    const QString third = "a = 1\nb = 2\nc = 3\nd = 4  # wide enough\nnew = 1\ne = 5\n";
    QTest::newRow("old line") << Qt::LeftButton << QPointF(9, 2.5) << second;
    QTest::newRow("old line, for the menu") << Qt::RightButton << QPointF(9, 2.5) << second;
    QTest::newRow("rule") << Qt::LeftButton << QPointF(9, 4.1) << third;
    QTest::newRow("line that stays") << Qt::LeftButton << QPointF(9, 1.5) << first;
    QTest::newRow("new line above an old one") << Qt::RightButton << QPointF(120, 2.5) << first;
  }
  void a_click_decides_which_difference_is_accepted() {
    QFETCH(Qt::MouseButton, button);
    QFETCH(QPointF, place);
    ComparedCanvas canvas("a = 1\nb = 2\nc = 3\nd = 4  # wide enough\ne = 5\n");
    canvas.compare("a = 10\na += 1\na += 2\nb = 2\nc = 30\nd = 4  # wide enough\nnew = 1\ne = 5\n");
    const QRectF row = row_of(*canvas.line(1));
    const QPointF point(canvas.line(1)->left() + place.x(), row.top() + place.y() * row.height());
    QTest::mouseClick(canvas.view().viewport(), button, {}, canvas.view().mapFromScene(point));
    canvas.press("Ctrl+Return");
    QTEST(canvas.text(), "accepted");
  }

  void new_lines_keep_clicks_from_the_code_that_they_hide() {
    ComparedCanvas canvas("def f():\n    a = 1\n    b = 2\n");
    canvas.widget.resize(300, 500);
    canvas.compare("def f():\n    if new and long_enough:\n        c = 3\n    a = 1\n    b = 2\n");
    const SceneCompare::Difference& shown = *canvas.scene().compare().shown_difference();
    QVERIFY(shown.stands_below);
    const QPointF hidden = row_of(*canvas.line(3)).center();
    QVERIFY(place_of_new_lines(shown).contains(hidden));
    const QPoint place = canvas.view().mapFromScene(hidden);
    QWidget* viewport = canvas.view().viewport();
    QTest::mouseClick(viewport, Qt::LeftButton, {}, place);
    QCOMPARE(canvas.cursor(), QString());
    QTest::mouseDClick(viewport, Qt::LeftButton, {}, place);
    canvas.view().setFocus();
    canvas.type("x");
    QCOMPARE(canvas.text(), "def f():\n    a = 1\n    b = 2\n");
    QTest::mousePress(viewport, Qt::RightButton, {}, place);
    QVERIFY(!canvas.scene().pointer().right_click_line);

    canvas.scene().edit().enter({canvas.line(1)->house()->name_line(), 0});
    QVERIFY(shown.stands_below);
    canvas.press("Down");
    QCOMPARE(canvas.cursor(), "2:0");
    QVERIFY(!shown.stands_below);
  }

  void the_key_means_what_it_meant_when_nothing_is_compared() {
    ComparedCanvas canvas("a = 1\n");
    canvas.compare("a = 2\n");
    canvas.press("Ctrl+Return");
    QTRY_VERIFY(canvas.bar().isHidden());
    canvas.press("End");
    canvas.suggest("0");
    canvas.press("Ctrl+Return");
    QCOMPARE(canvas.text(), "a = 20\n");
    QCOMPARE(canvas.messages, {});
    canvas.press("Ctrl+Return");
    QCOMPARE(canvas.messages, QStringList("No completion to show."));
  }

  void accepted_code_is_in_sight_when_it_was_far_beside_the_old() {
    ComparedCanvas canvas("a = '" + QString(200, 'x') + "'\n");
    canvas.compare("b = 2\n");
    canvas.press("Ctrl+Return");
    QTRY_COMPARE(canvas.cursor(), "1:0");
    QVERIFY(canvas.view().is_item_visible(*canvas.line(1)));
  }

  void what_is_taken_back_is_in_sight() {
    const QString code = "class A:\n    def f(self):\n        a = 1\n\n" +
                         QString("    def g(self): pass\n\n").repeated(30);
    ComparedCanvas canvas(code);
    canvas.widget.resize(300, 500);
    canvas.compare(QString(code).replace("a = 1", "b = 0\n        a = 1").replace("A", "B"));
    canvas.click("↓");
    canvas.press("Ctrl+Return");
    canvas.press("Ctrl+Z");
    QTRY_COMPARE(canvas.count(), "2 of 2 differences");
    const SceneCompare::Difference& shown = *canvas.scene().compare().shown_difference();
    const QPointF start = place_of_new_lines(shown).topLeft();
    QVERIFY(canvas.view().visible_scene_rect().contains(start));
  }

  void the_key_can_be_held_too_long_or_pressed_too_often() {
    ComparedCanvas canvas("a = 1\n");
    canvas.compare("a = 2\n");
    canvas.press("Ctrl+Return");
    QTRY_COMPARE(canvas.cursor(), "1:0");
    // Not always does the toolkit see that a key repeats itself.
    QKeyEvent repeated(QEvent::KeyPress, Qt::Key_Return, Qt::ControlModifier, "\r");
    QCoreApplication::sendEvent(canvas.widget.focusWidget(), &repeated);
    QCOMPARE(canvas.text(), "a = 2\n");
    canvas.press("Ctrl+Return");
    QCOMPARE(canvas.text(), "a = 2\n");
    canvas.suggest("b");  // for which the key is meant, too
    canvas.press("Ctrl+Return");
    QCOMPARE(canvas.text(), "ba = 2\n");
  }

  void text_can_be_searched_meanwhile() {
    ComparedCanvas canvas;
    canvas.compare();
    canvas.search("= ");
    QCOMPARE(canvas.count(), "0  5 results");
    canvas.press("Return");
    canvas.press("Return");
    QCOMPARE(canvas.count(), "2  5 results");
    QCOMPARE(canvas.current(), "2:2");
    canvas.click("↓");
    QCOMPARE(canvas.count(), "2 of 3 differences");
    canvas.press("Return");
    QCOMPARE(canvas.count(), "3  5 results");

    canvas.press("Ctrl+Return");
    QCOMPARE(canvas.count(), "2 of 2 differences");
    canvas.press("Ctrl+Return");
    canvas.press("Ctrl+Return");
    QCOMPARE(canvas.text(), new_code);
    QVERIFY(canvas.can_replace());
    QTRY_COMPARE(canvas.count(), "3  5 results");
    QVERIFY(canvas.bar().isVisible());
  }

  void an_earlier_search_does_not_come_back() {
    ComparedCanvas canvas;
    canvas.open("b");
    canvas.press("Escape");
    canvas.compare();
    canvas.press("Ctrl+Return");
    canvas.bar().follow_edit();
    QVERIFY(!canvas.scene().search().draw_searched_lines_flag);
    QCOMPARE(canvas.count(), "1 of 2 differences");
  }

  void marked_text_is_deleted_and_not_the_difference_on_show() {
    ComparedCanvas canvas;
    canvas.compare();
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(2), 2});
    canvas.press("Shift+Down");
    canvas.press("Delete");
    QCOMPARE(canvas.text(), "a = 1\nb = 3\nd = 4\ne = 5\n");
    canvas.press("Shift+Up");
    canvas.type("c");
    QCOMPARE(canvas.text(), "a c= 3\nd = 4\ne = 5\n");
  }

  void only_lines_that_the_user_has_selected_are_edited() {
    ComparedCanvas canvas;
    canvas.compare();
    canvas.view().setFocus();
    const auto select = [&canvas](int number) {
      const QPointF place = row_of(*canvas.line(number)).center();
      QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, Qt::ControlModifier,
                        canvas.view().mapFromScene(place));
    };
    canvas.press("Tab");
    QCOMPARE(canvas.text(), old_code);
    select(4);
    canvas.press("Delete");
    QCOMPARE(canvas.text(), "a = 1\nb = 2\nc = 3\ne = 5\n");
    select(2);
    canvas.press("Escape");
    QVERIFY(canvas.scene().selection().selected_item_lines.isEmpty());
    QVERIFY(canvas.is_compared());
    select(2);
    canvas.click("↓");
    canvas.press("Delete");
    QCOMPARE(canvas.text(), "a = 1\nb = 2\nc = 3\ne = 5\n");
  }

  void what_is_selected_follows_the_difference_on_show() {
    ComparedCanvas canvas;
    canvas.compare();
    exchange_lines(canvas.scene(), {{0, 1, {"a = 10"}}});
    QTRY_COMPARE(canvas.count(), "1 of 2 differences");
    QCOMPARE(canvas.scene().selection().selected_item_lines, QList{canvas.line(3)});
  }

  void closing_the_bar_ends_the_comparison_data() {
    QTest::addColumn<std::function<void(ComparedCanvas&)>>("close");
    using Close = std::function<void(ComparedCanvas&)>;
    QTest::newRow("its button") << Close([](ComparedCanvas& canvas) { canvas.click("✕"); });
    QTest::newRow("Escape") << Close([](ComparedCanvas& canvas) { canvas.press("Escape"); });
    QTest::newRow("Escape in the canvas") << Close([](ComparedCanvas& canvas) {
      canvas.view().setFocus();
      canvas.press("Escape");
    });
    QTest::newRow("Ctrl+F, which searches at first") << Close([](ComparedCanvas& canvas) {
      canvas.press("Ctrl+F");
      QVERIFY(canvas.is_compared());
      canvas.press("Ctrl+F");
    });
    QTest::newRow("the spoken exit")
        << Close([](ComparedCanvas& canvas) { canvas.widget.hide_search_line(); });
  }
  void closing_the_bar_ends_the_comparison() {
    QFETCH(std::function<void(ComparedCanvas&)>, close);
    ComparedCanvas canvas;
    canvas.scene().edit().enter({canvas.line(2), 3});
    canvas.compare();
    close(canvas);
    QVERIFY(canvas.bar().isHidden());
    QVERIFY(!canvas.is_compared());
    QVERIFY(canvas.can_replace());
    QCOMPARE(canvas.cursor(), "2:3");  // where he was
    QCOMPARE(canvas.text(), old_code);

    canvas.compare();
    canvas.click("↓");
    close(canvas);
    QCOMPARE(canvas.cursor(), "3:0");  // where he looks
  }

  void typing_goes_on_where_the_last_difference_was_accepted_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("typed");
    QTest::newRow("another line") << "a\nc\nd\n"
                                  << "a\nxc\nd\n";
    QTest::newRow("a line less") << "a\nd\n"
                                 << "a\nxd\n";
    QTest::newRow("less at the end") << "a\nb\n"
                                     << "a\nxb\n";
    QTest::newRow("more at the beginning") << "c\na\nb\nd\n"
                                           << "xc\na\nb\nd\n";
    QTest::newRow("all lines less") << ""
                                    << "";
  }
  void typing_goes_on_where_the_last_difference_was_accepted() {
    QFETCH(QString, text);
    ComparedCanvas canvas("a\nb\nd\n");
    canvas.scene().edit().enter({canvas.line(1), 1});
    canvas.compare(text);
    canvas.press("Ctrl+Return");
    QTRY_VERIFY(canvas.bar().isHidden());
    canvas.type("x");
    QTEST(canvas.text(), "typed");
  }

  void the_view_stays_where_the_last_difference_was_accepted() {
    const QString filler = QString("x = 1\n").repeated(500);
    ComparedCanvas canvas("a = 1\n" + filler + "b = 2\n" + filler);
    canvas.scene().edit().enter({canvas.line(1), 3});
    canvas.compare("a = 1\n" + filler + "b = 3\n" + filler);
    QVERIFY(canvas.view().is_item_visible(*canvas.line(502)));
    QVERIFY(!canvas.view().is_item_visible(*canvas.line(1)));
    canvas.press("Ctrl+Return");
    QTRY_VERIFY(canvas.bar().isHidden());
    QVERIFY(canvas.view().is_item_visible(*canvas.line(502)));
    QCOMPARE(canvas.cursor(), "502:0");
    canvas.press("Ctrl+Z");
    QCOMPARE(canvas.text(), "a = 1\n" + filler + "b = 2\n" + filler);
  }

  void a_difference_that_is_typed_away_takes_no_focus() {
    ComparedCanvas canvas("a = 1\n");
    for (const bool is_searched : {false, true}) {
      if (is_searched) canvas.open("a");
      canvas.compare(is_searched ? "a = 100\n" : "a = 10\n");
      canvas.view().setFocus();
      canvas.scene().edit().enter({canvas.line(1), -1});
      canvas.type("0");
      QTRY_VERIFY(!canvas.is_compared());
      QTRY_COMPARE(canvas.bar().isHidden(), !is_searched);
      QVERIFY(canvas.view().hasFocus());
      QCOMPARE(canvas.cursor(), is_searched ? "1:7" : "1:6");
    }
    QCOMPARE(canvas.count(), "0  1 results");
  }

  void typing_elsewhere_leaves_the_differences_on_show() {
    ComparedCanvas canvas;
    canvas.compare();
    canvas.click("↓");
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.type("a");
    canvas.press("Return");
    QTRY_COMPARE(canvas.scene().compare().shown_difference()->line, canvas.line(4));
    QCOMPARE(canvas.cursor(), "2:0");
    QCOMPARE(canvas.count(), "2 of 3 differences");
  }

  void without_a_difference_everything_stays_as_it_was() {
    ComparedCanvas canvas;
    canvas.scene().edit().enter({canvas.line(2), 3});
    canvas.compare(old_code);
    QCOMPARE(canvas.messages, QStringList("No difference."));
    QVERIFY(canvas.bar().isHidden());
    QCOMPARE(canvas.cursor(), "2:3");
  }

  void another_text_on_the_canvas_ends_it() {
    ComparedCanvas canvas;
    canvas.compare();
    canvas.scene().create_canvas_scene_content_from_py("f = 1\n");
    QTRY_VERIFY(canvas.bar().isHidden());
    QVERIFY(!canvas.is_compared());
    canvas.compare("f = 2\n");
    QCOMPARE(canvas.count(), "1 of 1 differences");
  }
};

const AddTest<DifferenceStepsTest> add("difference_steps_test");
#include "difference_steps_test.moc"
