#include "canvas/search/scene_search.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// "3:4-9" in a line, "^3:4-9" in the name line above a house.
QString places_of(const QList<SceneSearch::Match>& matches) {
  QStringList places;
  for (const auto& [line, start, end] : matches)
    places += QString("%1%2:%3-%4")
                  .arg(line->kind() == CodeLine::Kind::Name ? "^" : "")
                  .arg(line->codelineno_with_comment())
                  .arg(start)
                  .arg(end);
  return places.join(' ');
}

}  // namespace

class SceneSearchTest : public QObject {
  Q_OBJECT
 private slots:
  void text_is_found_in_the_order_of_the_file_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("query");
    QTest::addColumn<QString>("places");
    const std::array<QString, 4> rows[] = {
        {"any case", "Tide = tide + TIDE\n", "tIde", "1:0-4 1:7-11 1:14-18"},
        {"no overlap", "aaaaa\n", "aa", "1:0-2 1:2-4"},
        {"headers once", "def a():\n    a\nclass A:\n    def a(self): pass\n", "a",
         "^1:4-5 2:0-1 ^3:2-3 ^3:6-7 4:4-5 4:14-15"},
        {"blanks count", "a = 1\nb=a\n", " = ", "1:1-4"},
        {"behind an emoji and a tab", "x = '🙂é\t李'  # 李\n", "李", "1:9-10 1:15-16"},
        {"letters with other sizes in other cases", "İı straße Σ\n", "σ", "1:10-11"},
        {"not the name of the file", "x\n", "tides", ""},
        {"nothing", "a\n", "", ""},
        {"signs that patterns have", "a[0] .* b\n", ".*", "1:5-7"},
    };
    for (const auto& [name, text, query, places] : rows)
      QTest::newRow(qPrintable(name)) << text << query << places;
  }

  void text_is_found_in_the_order_of_the_file() {
    QFETCH(QString, text);
    QFETCH(QString, query);
    TestCanvas canvas;
    canvas.scene().pyfile_path = "/tides.py";
    canvas.scene().create_canvas_scene_content_from_py(text);
    canvas.scene().search().search_text(query);
    QTEST(places_of(canvas.scene().search().searched_item_lines_info), "places");
  }

  void marks_follow_what_is_typed() {
    TestCanvas canvas("level = level\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    SceneSearch& search = canvas.scene().search();
    search.search_text("level");
    canvas.scene().edit().enter({canvas.line(1), 0});
    QTest::keyClicks(&canvas.view(), "new_");
    QCOMPARE(places_of(search.matches_in(canvas.line(1))), "1:4-9 1:12-17");
  }

  void the_blocks_around_a_line_chosen_by_voice_are_marked() {
    TestCanvas canvas(
        "if sea:\n"
        "    def sail(wind):\n"
        "        for sheet in rig:\n"
        "# ease\n"
        "            haul(\n"
        "    sheet)\n"
        "            if wind:\n"
        "                pass\n"
        "            reef()\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    SceneSearch& search = canvas.scene().search();
    const auto marks = [&search] { return places_of(search.searched_item_lines_info_at_press); };
    canvas.scene().edit().enter({canvas.line(9), 0});
    search.show_logic_lines_of_line(canvas.line(9));
    QTRY_COMPARE(marks(), "3:0-3 2:0-3 ^2:0-3");
    QTest::keyClick(&canvas.view(), Qt::Key_Up);
    QTRY_COMPARE(marks(), "");
    QTest::keyClick(&canvas.view(), Qt::Key_Down);
    QCoreApplication::processEvents();
    QCOMPARE(marks(), "");
  }

  void the_search_goes_on_at_the_line_in_use() {
    TestCanvas canvas("a\nb\na\nb\na\n");
    CanvasScene& scene = canvas.scene();
    scene.search().jump_to_matched_after_posline();
    QCOMPARE(scene.search().current_match, std::nullopt);  // nothing was searched
    scene.search().search_text("a");
    const struct {
      int posline;
      int posline_store;
      int last_edit_line;
      int match;
    } rows[] = {{1, 3, 3, 0}, {2, 0, 0, 1}, {3, 0, 0, 1}, {0, 4, 1, 2}, {0, 0, 5, 2}};
    const auto line = [&canvas](int number) { return number ? canvas.line(number) : nullptr; };
    for (const auto& row : rows) {
      scene.posline = line(row.posline);
      scene.edit().posline_store = line(row.posline_store);
      scene.edit().last_edit_line = line(row.last_edit_line);
      scene.search().jump_to_matched_after_posline();
      QCOMPARE(scene.search().current_match, row.match);
    }
    scene.search().search_text("b");
    scene.search().jump_to_matched_after_posline();  // none behind the last line
    QCOMPARE(scene.search().current_match, 0);
  }
};

const AddTest<SceneSearchTest> add("scene_search_test");
#include "scene_search_test.moc"
