#include "canvas/search/scene_search_bar.h"

#include <QAbstractItemView>
#include <QCompleter>

#include "base/files.h"
#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/search/searched_canvas.h"
#include "canvas/windows/canvas_program_window.h"
#include "test_registry.h"

class SceneSearchBarTest : public QObject {
  Q_OBJECT
 private slots:
  void a_file_is_searched_and_replaced_step_by_step() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("tide.py");
    const QString text = "def level(x):\n    return x\nlevel(1)\nlevel(2)  # Level\n";
    SearchedCanvas canvas(text);
    QVERIFY(write_file(path, text.toUtf8()));
    canvas.scene().saving().take_file(path, text);
    const auto saved = [&] {
      return canvas.scene().saving().finish_writing() ? QString(*read_file(path)) : "not written";
    };

    canvas.open();
    canvas.type("level");
    canvas.press("Return");
    QCOMPARE(canvas.count(), "0  4 results");
    for (const char* place : {"1:4", "3:0", "4:0", "4:12"}) {
      canvas.press("Return");
      QCOMPARE(canvas.current(), place);
    }
    canvas.press("Return");
    QCOMPARE(canvas.messages, {"Already the last match."});
    QCOMPARE(canvas.count(), "4  4 results");
    canvas.press("Return");
    QCOMPARE(canvas.count(), "1  4 results");

    canvas.press("Tab");
    canvas.type("level_at");
    for (const char* key : {"Tab", "Tab", "Tab", "Tab", "Tab", "Return"}) canvas.press(key);
    QCOMPARE(saved(), "def level_at(x):\n    return x\nlevel(1)\nlevel(2)  # Level\n");
    QCOMPARE(canvas.count(), "2  4 results");
    canvas.click("Replace(");  // not what it has put there
    QCOMPARE(saved(), "def level_at(x):\n    return x\nlevel_at(1)\nlevel(2)  # Level\n");

    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(3), 0});
    canvas.type("a = ");
    canvas.click("↓");
    QCOMPARE(canvas.current(), "3:4");
    const QString edited = "def level_at(x):\n    return x\na = level_at(1)\nlevel(2)  # Level\n";
    QCOMPARE(saved(), edited);

    canvas.replace_line().setFocus();
    canvas.replace_line().selectAll();
    canvas.type("tide");
    canvas.click("Replace All");
    QCOMPARE(saved(), "def tide_at(x):\n    return x\na = tide_at(1)\ntide(2)  # Level\n");
    QCOMPARE(canvas.count(), "1  1 results");
    canvas.press("Ctrl+S");
    QTRY_COMPARE(canvas.messages.last(), "Saved");
    canvas.press("Ctrl+Z");
    QCOMPARE(saved(), edited);
    QTRY_COMPARE(canvas.count(), "4  4 results");
    canvas.type("s");
    canvas.press("Ctrl+Z");  // takes back what was typed last
    QCOMPARE(saved(), edited);
    canvas.scene().undo().redo();
    QCOMPARE(fault_of_undo(canvas, text), "");

    canvas.scene().undo().undo();
    canvas.click("Replace All");
    while (canvas.widget.undo_stack.canUndo()) canvas.press("Ctrl+Z");
    const QString typed = canvas.replace_line().text();
    canvas.press("Ctrl+Z");  // once too often
    QCOMPARE(canvas.replace_line().text(), typed);
    canvas.press("Ctrl+Shift+Z");
    QCOMPARE(canvas.widget.undo_stack.index(), 1);
  }

  void what_replaces_nothing_leaves_the_undo_keys_to_the_line() {
    SearchedCanvas canvas("a = 1\nb = 2\n");
    canvas.set_line(1, "a = 3");
    canvas.open("B");
    canvas.replace_line().setFocus();
    canvas.type("c");
    canvas.click("Replace All");
    QCOMPARE(canvas.messages, QStringList("No items were found that can be replaced."));
    canvas.press("Ctrl+Z");
    QCOMPARE(canvas.replace_line().text(), "");
    QCOMPARE(canvas.text(), "a = 3\nb = 2\n");
  }

  void replacements_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("query");
    QTest::addColumn<QString>("replacement");
    QTest::addColumn<int>("steps");
    QTest::addColumn<QString>("one");
    QTest::addColumn<QString>("all");
    const auto row = [](const char* name, const char* text, const char* query,
                        const char* replacement, int steps, const char* one, const char* all) {
      QTest::newRow(name) << QString(text) << QString(query) << QString(replacement) << steps
                          << QString(one) << QString(all);
    };
    row("the second in a line", "a + a\n", "a", "b", 2, "a + b\n", "b + b\n");
    row("without a step the first", "a\na\n", "a", "b", 0, "b\na\n", "b\nb\n");
    row("another letter case", "A\na\n", "a", "b", 1, "b\na\n", "A\nb\n");
    row("a whole line by nothing", "ab\nc\n", "ab", "", 1, " \nc\n", " \nc\n");
    row("a line of a string by nothing", "a = \"\"\"\nb\n\"\"\"\n", "b", "", 1,
        "a = \"\"\"\n\n\"\"\"\n", "a = \"\"\"\n\n\"\"\"\n");
    row("with the query", "a a\n", "a", "aa", 1, "aa a\n", "aa aa\n");
    row("a header", "def a():\n    a\n", "a", "b", 1, "def b():\n    a\n", "def b():\n    b\n");
    row("so that a function ends", "def a():\n    a\n", "def a():", "if a:", 1, "if a:\n    a\n",
        "if a:\n    a\n");
    row("emoji and tabs", "x = '🙂\té'\n", "é", "李🙂", 1, "x = '🙂\t李🙂'\n",
        "x = '🙂\t李🙂'\n");
    row("nothing there", "a\n", "b", "c", 1, "a\n", "a\n");
    row("by itself", "a\n", "a", "a", 1, "a\n", "a\n");
  }
  void replacements() {
    QFETCH(QString, text);
    QFETCH(QString, query);
    QFETCH(QString, replacement);
    QFETCH(int, steps);
    for (const char* button : {"Replace(", "Replace All"}) {
      SearchedCanvas canvas(text);
      canvas.open(query);
      for (int step = 0; step < steps; ++step) canvas.click("↓");
      canvas.replace_line().setText(replacement);
      canvas.click(button);
      QTEST(canvas.text(), button == QString("Replace(") ? "one" : "all");
      QVERIFY(canvas.widget.undo_stack.count() <= 1);
      QCOMPARE(fault_of_undo(canvas, text), "");
    }
  }

  void a_new_search_shows_its_first_match_whatever_happened_before_data() {
    QTest::addColumn<QString>("button");
    QTest::addColumn<bool>("is_read_anew");
    for (const char* button : {"Replace(", "Replace All", "↓"}) {
      QTest::addRow("after %s", button) << QString(button) << false;
      QTest::addRow("after %s and another text", button) << QString(button) << true;
    }
  }
  void a_new_search_shows_its_first_match_whatever_happened_before() {
    QFETCH(QString, button);
    QFETCH(bool, is_read_anew);
    const QString text = "old = 1\n" + QString("x = 1\n").repeated(100) + "old = 2\n";
    SearchedCanvas canvas(text);
    canvas.open("old");
    canvas.click("↓");
    canvas.replace_line().setText("new");
    canvas.click(button);  // the next match is out of sight
    if (is_read_anew) {
      canvas.scene().create_canvas_scene_content_from_py(text);
      canvas.click("↓");
      QCOMPARE(canvas.current(), "1:0");
    }
    canvas.search("x");
    canvas.press("Return");
    QCOMPARE(canvas.current(), "2:0");
  }

  // The text on the screen counts, not what was searched last.
  void what_was_typed_counts_without_return() {
    SearchedCanvas canvas("a = b\nb = a\n");
    canvas.open("a");
    canvas.search_line().setText("b");
    canvas.replace_line().setText("c");
    canvas.click("Replace(");
    QCOMPARE(canvas.text(), "a = b\nb = a\n");  // first it is shown
    QCOMPARE(canvas.count(), "0  2 results");
    canvas.search_line().setText("a");
    canvas.click("↓");
    QCOMPARE(canvas.current(), "1:0");
    canvas.search_line().setText("b");
    canvas.click("Replace All");
    QCOMPARE(canvas.text(), "a = c\nc = a\n");
    canvas.click("clear");
    canvas.replace_line().setText("d");
    canvas.click("Replace All");  // nothing is left of the last query
    QCOMPARE(canvas.text(), "a = c\nc = a\n");
    canvas.click("Replace(");
    QCOMPARE(canvas.messages, QStringList(2, "No items were found that can be replaced."));
  }

  void the_letter_case_on_the_screen_is_what_is_replaced() {
    SearchedCanvas canvas("tide = 1\n");
    canvas.open("Tide");
    canvas.search_line().setText("tide");
    canvas.replace_line().setText("Tide");
    canvas.click("Replace(");
    QCOMPARE(canvas.text(), "Tide = 1\n");
    canvas.replace_line().setText("sea");
    canvas.click("Replace All");
    QCOMPARE(canvas.text(), "Tide = 1\n");
    QCOMPARE(canvas.messages, {"No items were found that can be replaced."});
  }

  void marked_text_is_marked_no_longer_when_it_is_replaced() {
    SearchedCanvas canvas("a = 1\nb = a\n");
    canvas.open("a");
    canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(2), 5});
    canvas.replace_line().setText("tide");
    canvas.click("Replace All");
    QVERIFY(!canvas.scene().inhighlight());
  }

  void a_canvas_that_is_made_anew_is_searched_anew() {
    SearchedCanvas canvas("a = 1\nb = a\n");
    canvas.widget.program_window()->setText(canvas.text());
    canvas.open("a");
    canvas.replace_line().setText("c");
    canvas.click("Replace All");
    QCOMPARE(canvas.count(), "0  0 results");
    canvas.widget.program_window()->create_canvas_scene_content_from_py();
    canvas.answer(true);
    QTRY_COMPARE(canvas.count(), "0  2 results");
    QVERIFY(canvas.scene().search().draw_searched_lines_flag);
  }

  void a_match_that_was_edited_is_not_overwritten() {
    SearchedCanvas canvas("tide = 1\ntide = 2\n");
    canvas.open("tide");
    canvas.click("↓");
    canvas.replace_line().setText("sea");
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.type("x");
    canvas.click("Replace(");
    QCOMPARE(canvas.text(), "xtide = 1\ntide = 2\n");
    canvas.click("Replace(");
    QCOMPARE(canvas.text(), "xsea = 1\ntide = 2\n");
  }

  void pictures_stay_beside_a_match() {
    SearchedCanvas canvas("x = logo + tide\n");
    std::vector<CanvasItemPtr> items;
    items.emplace_back(new CanvasCodeLineItem("x = "));
    items.emplace_back(new CanvasPixmapItem("", "logo", QPixmap(90, 40)));
    items.emplace_back(new CanvasCodeLineItem(" + tide"));
    canvas.scene().line_items().set_items(canvas.line(1), std::move(items));
    canvas.scene().fix_item_lineY_and_column_group_for_house(
        canvas.scene().document().structure_house());
    canvas.open("tide");
    canvas.click("↓");
    canvas.replace_line().setText("sea");
    canvas.click("Replace(");
    QCOMPARE(canvas.text(), "x = logo + sea\n");
    QVERIFY(LineItems::size_with_pictures(*canvas.line(1)));
  }

  void typing_goes_on_where_the_search_has_led() {
    SearchedCanvas canvas("a = 1\nb = 2\nc = b\n");
    canvas.scene().edit().enter({canvas.line(1), 5});
    canvas.open("nowhere");
    canvas.bar().hide_search_line();
    canvas.type("0");
    canvas.open("b");
    canvas.click("↑");
    canvas.press("Escape");
    QVERIFY(canvas.bar().isHidden());
    canvas.type("-");
    QCOMPARE(canvas.text(), "a = 10\nb = 2\nc = -b\n");
    QVERIFY(!canvas.scene().search().draw_searched_lines_flag);

    canvas.open("c");
    canvas.click("↓");
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(2), 5});
    canvas.open();
    canvas.press("Escape");
    canvas.type("1");
    QCOMPARE(canvas.text(), "a = 10\nb = 21\nc = -b\n");
  }

  void a_comparison_ends_the_search_before_it() {
    SearchedCanvas canvas("a = 1\nlevel\n");
    canvas.open("level");
    canvas.press("Escape");
    canvas.bar().open_comparison("a = 2\nlevel\n");
    canvas.press("Escape");
    canvas.scene().edit().enter({canvas.line(2), 5});
    for (int i = 0; i < 5; ++i) canvas.press("Backspace");
    canvas.open();
    canvas.click("↓");
    QCOMPARE(canvas.current(), "");
    QCOMPARE(canvas.count(), "0  0 results");
  }

  void a_step_back_leads_to_where_the_search_began() {
    SearchedCanvas canvas("a = 1\nb = 2\nc = b\n");
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.open("b");
    canvas.click("↓");
    canvas.press("Escape");
    QVERIFY(canvas.scene().navigation().jump_to_past_edit_line());
    QCOMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(1));
  }

  void the_key_that_opens_the_bar_leads_back_to_it() {
    SearchedCanvas canvas("a = 1\n");
    canvas.open("a");
    canvas.view().setFocus();
    canvas.scene().edit().enter({canvas.line(1), 0});
    canvas.open();
    canvas.type("b");
    QCOMPARE(canvas.search_line().text(), "b");
    QCOMPARE(canvas.text(), "a = 1\n");
    canvas.open();
    QVERIFY(canvas.bar().isHidden());
  }

  void marked_text_is_the_query() {
    SearchedCanvas canvas("first = 1\nsecond = first\n");
    canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(1), 5});
    canvas.open();
    QCOMPARE(canvas.search_line().text(), "first");
    QCOMPARE(canvas.count(), "0  2 results");
    canvas.view().setFocus();
    canvas.scene().highlighted_text().select({canvas.line(2), 0}, {canvas.line(2), 6});
    canvas.open();  // stays open for another text
    QCOMPARE(canvas.search_line().text(), "second");
    canvas.open();
    QVERIFY(canvas.bar().isHidden());
    canvas.scene().highlighted_text().select({canvas.line(1), 6}, {canvas.line(2), 6});
    canvas.open();
    QCOMPARE(canvas.search_line().text(), "= 1");  // of several lines the first
    QCOMPARE(canvas.count(), "0  1 results");
    canvas.open();
    QVERIFY(canvas.bar().isHidden());
    canvas.bar().open_singal_scene_text_search_no_ctrl("1");
    canvas.bar().open_singal_scene_text_search_no_ctrl();
    QVERIFY(canvas.bar().isVisible());
    QCOMPARE(canvas.count(), "0  1 results");
  }

  void a_narrow_canvas_shows_each_match_and_the_whole_bar() {
    const QString filler = QString("a, ").repeated(300);
    SearchedCanvas canvas(
        "x = [" + filler + "tide, 李, tide]\n" + QString("a\n").repeated(90) + "tide", {300, 300});
    canvas.open("tide");
    for (int step = 0; step < 3; ++step) {
      canvas.click("↓");
      const auto& match = canvas.scene().search().searched_item_lines_info[step];
      const QRectF seen = canvas.view().visible_scene_rect();
      QVERIFY(seen.contains(x_in_line(*match.line, match.start), match.line->top()));
      QVERIFY(seen.contains(x_in_line(*match.line, match.end), match.line->bottom()));
    }
    QCoreApplication::processEvents();  // the number of results has grown
    QWidget* last = nullptr;
    for (QWidget* each :
         canvas.bar().findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly)) {
      QVERIFY(canvas.bar().rect().contains(each->geometry()));
      QVERIFY(qobject_cast<QLineEdit*>(each) || each->width() >= each->sizeHint().width());
      QVERIFY(!last || !last->geometry().intersects(each->geometry()));
      last = each;
    }
    QVERIFY(canvas.bar().height() < 100);
    canvas.widget.resize(1000, 300);
    QTRY_VERIFY(canvas.bar().height() < 40);
  }

  void earlier_searches_are_offered_again() {
    SearchedCanvas canvas("a = b\n");
    canvas.open("a");
    canvas.search("b");
    canvas.press("Return");  // a step, no new search
    QAbstractItemView* list = canvas.search_line().completer()->popup();
    canvas.replace_line().setFocus();
    canvas.press("Down");
    QVERIFY(list->isVisible());
    QCOMPARE(list->pos(),
             canvas.search_line().mapToGlobal(QPoint(0, canvas.search_line().height())));
    QCOMPARE(list->model()->rowCount(), 2);
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {},
                      list->visualRect(list->model()->index(0, 0)).center());
    QCOMPARE(canvas.search_line().text(), "a");
    QVERIFY(!list->isVisible());
    QCOMPARE(canvas.current(), "1:4");  // Return begins the search
    canvas.press("Down");
    QTest::keyClick(list, Qt::Key_Up);
    QTest::keyClick(list, Qt::Key_Return);
    QCOMPARE(canvas.search_line().text(), "b");
    QVERIFY(!list->isVisible());
  }
};

const AddTest<SceneSearchBarTest> add("scene_search_bar_test");
#include "scene_search_bar_test.moc"
