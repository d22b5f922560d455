#include <QDialog>
#include <QLineEdit>
#include <QScrollBar>

#include "base/files.h"
#include "canvas/typing.h"
#include "test_registry.h"

namespace {

// The number of its line and what stands behind it.
QString cursor_place(TestCanvas& canvas) {
  const auto cursor = canvas.scene().edit().text_cursor();
  if (!cursor) return {};
  return QString::number(cursor->line->codelineno_with_comment()) +
         (cursor->line->line_mapping() ? '^' : '|') +
         cursor->line->text_find().mid(cursor->index).toString();
}

struct ShownCanvas : TestCanvas {
  explicit ShownCanvas(const QString& text) : TestCanvas(QString(text).remove('|').remove('^')) {
    show(*this);
    put_cursor(*this, text);
  }
  void press_control_b() { QTest::keyClick(&view(), Qt::Key_B, Qt::ControlModifier); }
};

void finish_searches() {
  QThreadPool::globalInstance()->waitForDone();
  QCoreApplication::processEvents();
}

}  // namespace

class SceneNavigationTest : public QObject {
  Q_OBJECT
 private slots:
  void control_b_leads_to_the_definition_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("keys");
    QTest::addColumn<QString>("place");
    const auto row = [](const char* name, const QString& text, const char* place,
                        const char* keys = "") {
      QTest::newRow(name) << text << QString(keys) << QString(place);
    };
    row("of a variable", "def f():\n\ttide = 1\n\treturn -tide|\n", "2|tide = 1");
    row("of a function, with its body", "def tide():\n    pass\n|tide()\n", "1^tide():");
    row("from the name above a house", "tide = 1\ndef f(a=ti^de):\n    pass\n", "1|tide = 1");
    row("on the line of the cursor", "a = 2\na, tide = 1, |tide\n", "2|tide = 1, tide");
    row("from a formatted string", "a, tide = 1, 2\nprint(f'{tide|}')\n", "1|tide = 1, 2");
    row("from a decorator", "a, tide = 1, 2\n@tide|\ndef f():\n    pass\n", "1|tide = 1, 2");
    row("of a name just typed", "tide = 1\n|\n", "2|wave = 2; wave", "wave = 2; wave");
    row("in a file with a byte-order mark",
        QChar(QChar::ByteOrderMark) + QString("tide = 1; |tide\n"), "1|tide = 1; tide");
    row("in a file with old line ends", "a = 1\rtide = 2\rprint(tide|)\r", "2|tide = 2");
  }
  void control_b_leads_to_the_definition() {
    QFETCH(QString, text);
    QFETCH(QString, keys);
    QFETCH(QString, place);
    ShownCanvas canvas(text);
    QTest::keyClicks(&canvas.view(), keys);
    const int steps = canvas.widget.undo_stack.count();
    canvas.press_control_b();
    QCOMPARE(canvas.widget.undo_stack.count(), steps);
    QTRY_COMPARE(cursor_place(canvas), place);
    const LinePtr& marked = canvas.scene().navigation().matched_item_need_show;
    QCOMPARE(marked, canvas.scene().edit().text_cursor()->line);
    QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton);
    QVERIFY(!marked);
    QCOMPARE(canvas.messages, QStringList());
  }

  void control_b_says_when_there_is_no_definition() {
    ShownCanvas canvas("tide = 1\nwave|\n");
    canvas.press_control_b();
    QTRY_COMPARE(canvas.messages, QStringList{"No definition found."});
    QCOMPARE(cursor_place(canvas), "2|");
  }

  void a_found_definition_takes_nobody_away_from_other_work() {
    const QString text = "tide = 1\nwave = 2\ntide|\nwave\n";
    ShownCanvas canvas(text);
    canvas.press_control_b();
    QTest::keyClicks(&canvas.view(), "s");
    finish_searches();
    QCOMPARE(cursor_place(canvas), "3|");

    put_cursor(canvas, text);
    QTest::keyClick(&canvas.view(), Qt::Key_Backspace);
    canvas.press_control_b();
    QTest::keyClick(&canvas.view(), Qt::Key_Down);
    canvas.press_control_b();
    finish_searches();
    QCOMPARE(cursor_place(canvas), "2|wave = 2");

    auto closed = std::make_unique<ShownCanvas>(text);
    closed->press_control_b();
    closed.reset();
    finish_searches();
  }

  void a_search_result_leads_to_the_definition_that_is_on_disk() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("tide.py");
    QVERIFY(write_file(path, "tide = 1\nprint(tide)\n"));
    ShownCanvas canvas("tide = 1\nprint(tide)|\n");
    canvas.scene().pyfile_path = path;
    canvas.scene().navigation().get_and_show_define_position({path, "tide", 2, {}, {}});
    QTRY_COMPARE(cursor_place(canvas), "1|tide = 1");
  }

  void without_a_line_in_edit_control_b_begins_at_the_cursor_of_the_voice() {
    ShownCanvas canvas("tide = 1\n    \nprint(tide|)\n");
    canvas.scene().edit().leave();
    canvas.press_control_b();
    QTRY_COMPARE(cursor_place(canvas), "1|tide = 1");
  }

  void the_way_leads_back_through_edits_and_jumps() {
    QString text;
    for (int i = 1; i <= 300; ++i) text += QString("a%1 = 1\n").arg(i);
    ShownCanvas canvas("|" + text);
    TestCanvas other("b = 1\n");
    const auto edit = [&canvas](int number) {
      canvas.scene().edit().enter({canvas.line(number), 0});
      QTest::keyClicks(&canvas.view(), "b");
    };
    edit(20);
    edit(120);
    edit(200);
    edit(280);
    canvas.scene().edit().leave();
    canvas.host().past_line_list += found_line(other.scene(), other.line(1));
    canvas.scene().undo().record(SceneUndo::Kind::change_items_all_scope, [&canvas] {
      canvas.scene().document().take_line(canvas.line(200));
    });
    canvas.scene().edit().enter({canvas.line(278), 0});
    QTest::keyClicks(&canvas.view(), "b");
    canvas.scene().edit().leave();

    const auto step = [&canvas](int direction) {
      canvas.scene().navigation().jump_to_past_edit_line(direction);
      const LinePtr& line = canvas.scene().navigation().matched_item_need_show;
      return canvas.view().is_item_visible(*line) ? line->text_find().toString() : QString();
    };
    // The line edited last is in sight, line 200 is gone, and steps add nothing.
    for (const auto& [direction, place] : {std::pair(1, "ba280 = 1"),
                                           {1, "ba120 = 1"},
                                           {1, "ba20 = 1"},
                                           {1, "ba20 = 1"},
                                           {0, "ba120 = 1"},
                                           {1, "ba20 = 1"},
                                           {-1, "ba120 = 1"},
                                           {-1, "ba280 = 1"}})
      QCOMPARE(step(direction), place);
  }

  void the_way_leads_back_to_the_only_edited_line() {
    ShownCanvas canvas("|" + QString("a = 1\n").repeated(300));
    QTest::keyClicks(&canvas.view(), "b");
    canvas.scene().edit().leave();
    SceneNavigation& navigation = canvas.scene().navigation();
    for (int time = 0; time < 2; ++time) {
      QVERIFY(!navigation.jump_to_past_edit_line());  // the user is still there
      QScrollBar& bar = *canvas.view().verticalScrollBar();
      bar.setValue(bar.maximum());
      QVERIFY(!canvas.view().is_item_visible(*canvas.line(1)));
      QVERIFY(navigation.jump_to_past_edit_line());
      QVERIFY(canvas.view().is_item_visible(*canvas.line(1)));
    }
  }

  void the_wheel_at_the_right_edge_leads_back_from_a_definition() {
    ShownCanvas canvas("tide = 1\n" + QString("a = 1\n").repeated(300) + "tide|\n");
    canvas.press_control_b();
    QTRY_COMPARE(cursor_place(canvas), "1|tide = 1");
    QVERIFY(!canvas.view().is_item_visible(*canvas.line(302)));
    QWidget& viewport = *canvas.view().viewport();
    const QPointF edge(viewport.width() - 20, 50);
    QWheelEvent turn(edge, viewport.mapToGlobal(edge), {}, {0, 240}, {}, {}, Qt::NoScrollPhase,
                     false);
    QCoreApplication::sendEvent(&viewport, &turn);
    QVERIFY(canvas.view().is_item_visible(*canvas.line(302)));
    QCOMPARE(cursor_place(canvas), "302|tide");
  }

  void a_dialog_shows_lines_and_keeps_the_keyboard() {
    ShownCanvas canvas("|" + QString("a = 1\n").repeated(300));
    QDialog dialog(&canvas.widget);
    QLineEdit input(&dialog);
    dialog.show();
    dialog.activateWindow();
    input.setFocus();
    QTRY_COMPARE(QApplication::focusWidget(), &input);
    SceneNavigation& navigation = canvas.scene().navigation();
    QCOMPARE(navigation.jump_to_lineno_from_outside(250), 250);
    QCOMPARE(navigation.matched_item_need_show, canvas.line(250));
    QVERIFY(canvas.view().is_item_visible(*canvas.line(250)));
    for (const int number : {-1, 0, 400})
      QCOMPARE(navigation.jump_to_lineno_from_outside(number), 0);
    QCOMPARE(QApplication::focusWidget(), &input);
  }

  void the_users_of_a_function_are_listed() {
    TestCanvas canvas(
        "def tide(a):\n    return tide(a)\nwave = tide(1), tide\ntide\n"
        "@tide\nclass Sea(tide):  # tide\n    a: tide = f'''{{\n  {1:{tide}}'''\n"
        "connect(self.tide, tides)\nf(tide=1, wave='tide')\nf(\n  tide=1)\n"
        "'''\ntide {tide}'''\n");
    const auto users = [&canvas](int number) {
      canvas.scene().set_posline(canvas.line(number));
      canvas.scene().navigation().show_users_of_pos_func();
      QList<int> numbers;
      for (const FoundLine& user : std::exchange(canvas.listed_lines, {}))
        numbers += user.line.lock()->codelineno_with_comment();
      return numbers;
    };
    const QList<int> numbers{2, 3, 4, 5, 6, 7, 8, 9};
    QCOMPARE(users(1), numbers);  // its header stands in no function
    QCOMPARE(users(2), numbers);
    QCOMPARE(canvas.messages, QStringList());
    QCOMPARE(users(4).size(), 0);
    QCOMPARE(canvas.messages,
             QStringList{"Right-click in the function whose usages you look for."});
    canvas.scene().create_canvas_scene_content_from_py("def sea():\n    pass\n");
    QCOMPARE(users(2).size(), 0);
    QCOMPARE(canvas.messages.last(), "No usages of sea in the open files.");
  }
};

const AddTest<SceneNavigationTest> add("scene_navigation_test");
#include "scene_navigation_test.moc"
