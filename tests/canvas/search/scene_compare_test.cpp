#include "canvas/search/scene_compare.h"

#include "base/python_text.h"
#include "canvas/document/other_version.h"
#include "canvas/typing.h"
#include "python_files.h"

namespace {

QStringList sources_of(TestCanvas& canvas) {
  QStringList sources;
  for (const LinePtr& line : canvas.scene().document().item_line_list_as_codelineno())
    sources += line->source();
  return sources;
}

QStringList without_blanks(QStringList lines) {
  for (QString& line : lines) line = strip_right(line);
  lines.removeAll("");
  return lines;
}

QStringList exchanged(const QStringList& lines, const LineExchange& exchange) {
  return lines.first(exchange.first) + exchange.lines + lines.sliced(exchange.end);
}

// What the user writes among these stays when the difference is accepted.
LineExchange without_blank_lines_around(LineExchange exchange, const QStringList& lines) {
  auto& [first, end, new_lines] = exchange;
  while (first < end && is_blank(lines[first])) ++first;
  while (first < end && is_blank(lines[end - 1])) --end;
  return exchange;
}

void add_line(TestCanvas& canvas, int place, const QString& source) {
  canvas.scene().undo().record(SceneUndo::Kind::change_items_all_scope, [&] {
    canvas.scene().document().insert_line(place, std::make_shared<CodeLine>(source));
  });
}

}  // namespace

class SceneCompareTest : public QObject {
  Q_OBJECT
 private slots:
  void differences_can_be_accepted_in_any_order() {
    const QStringList files = python_files();
    const auto round_count = quint32(std::max<qsizetype>(40, files.size()));
    for (quint32 seed = 0; seed < round_count; ++seed) {
      const Result<QString> content = PyFileStore(files[seed % files.size()], {}).read();
      if (!content || content->size() > 60'000) continue;
      const QString target = other_version(other_version(*content, seed), seed + 100);
      TestCanvas canvas(*content);
      SceneCompare& compare = canvas.scene().compare();
      compare.compare_clipboard_contents(target);
      QRandomGenerator random(seed);
      int steps_left = 2 * int(compare.diff_lines().size()) + 30;
      for (int own_lines = 0; compare.in_compare_content(); --steps_left) {
        QVERIFY2(steps_left > 0, qPrintable(QString("no end, seed %1").arg(seed)));
        for (int i = random.bounded(1, 4); i > 0; --i) compare.go_to_next_item();
        LineExchange exchange =
            without_blank_lines_around(compare.shown_difference()->exchange, sources_of(canvas));
        if (own_lines < 5 && random.bounded(2)) {
          const int place = random.bounded(int(sources_of(canvas).size()) + 1);
          add_line(canvas, place, QString("mine = %1").arg(++own_lines));
          if (place <= exchange.first)
            exchange = {exchange.first + 1, exchange.end + 1, exchange.lines};
        }
        const QStringList sources = sources_of(canvas);
        const int undo_count = canvas.widget.undo_stack.index();
        compare.accept_diff_info();
        const bool is_accepted = canvas.widget.undo_stack.index() > undo_count;
        QCOMPARE(canvas.widget.undo_stack.index(), undo_count + is_accepted);
        QCOMPARE(without_blanks(sources_of(canvas)),
                 without_blanks(is_accepted ? exchanged(sources, exchange) : sources));
      }
      QCOMPARE(without_blanks(sources_of(canvas)),
               without_blanks(python_source(target).split('\n')));
      QCOMPARE(fault_of(canvas.scene().document()), "");
      QCOMPARE(fault_of_undo(canvas, *content), "");
    }
  }

  void all_can_be_accepted_at_once_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("other");
    QTest::addColumn<QString>("result");
    const auto row = [](const char* name, const QString& text, const QString& other,
                        const QString& result) { QTest::newRow(name) << text << other << result; };
    const QString functions = "def a():\n    pass\n\n\ndef b():\n    pass\n";
    const QString more =
        "def a():\n    pass\n\n\ndef c():\n    c = 1\n\n    a()\n\n\ndef b():\n    pass\n";
    row("a function with its blank lines", functions, more, more);
    row("only one function", functions, "def b():\n    pass", "def b():\n    pass\n");
    row("a new file", "", functions, functions);
    row("an empty one", functions, "", "");
    row("line ends of the file", "a = 1\r\nb = 2", "a = 1\nc = 3\n\nb = 2\nd = 4\n",
        "a = 1\r\nc = 3\r\n\r\nb = 2\r\nd = 4");
    row("tabs", "def a():\n\tpass\n", "def a():\n    pass\n    if b:\n        c()\n",
        "def a():\n\tpass\n\tif b:\n\t\tc()\n");
    row("a text over several lines", "a = '''b\n\nc'''\n", "a = '''b  \n\n\n\tc'''\n",
        "a = '''b  \n\n\n\tc'''\n");
  }
  void all_can_be_accepted_at_once() {
    QFETCH(QString, text);
    QFETCH(QString, other);
    TestCanvas canvas(text);
    SceneCompare& compare = canvas.scene().compare();
    QVERIFY(compare.compare_clipboard_contents(other));
    compare.accept_diff_info_all();
    QTEST(canvas.scene().document().text(), "result");
    QVERIFY(!compare.in_compare_content());
    QVERIFY(!compare.compare_clipboard_contents(other));
    QCOMPARE(canvas.widget.undo_stack.count(), 1);
    QCOMPARE(fault_of_undo(canvas, text), "");
  }

  void new_lines_stand_below_the_line_that_they_follow_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("other");
    QTest::addColumn<QString>("line_above");
    const auto row = [](const char* name, const char* text, const char* other,
                        const char* line_above) {
      QTest::newRow(name) << text << other << line_above;
    };
    const char* function = "def f():\n    a\nb\n";
    row("first in a function", function, "def f():\n    new\n    a\nb\n", "1 in its house");
    row("last in a function", function, "def f():\n    a\n    new\nb\n", "2");
    row("behind a function", function, "def f():\n    a\nnew\nb\n", "1");
    row("in a text", "def f():\n    a = '''\nb\nc'''\n", "def f():\n    a = '''\nb\nnew\nc'''\n",
        "3");
    row("in brackets", "def f():\n    a = [\n1]\n", "def f():\n    a = [\n0,\n1]\n", "2");
  }
  void new_lines_stand_below_the_line_that_they_follow() {
    QFETCH(QString, text);
    QFETCH(QString, other);
    TestCanvas canvas(text);
    QVERIFY(canvas.scene().compare().compare_clipboard_contents(other));
    const LinePtr line = canvas.scene().compare().diff_lines().first().line;
    const QString number = QString::number(line_in_file(line)->codelineno_with_comment());
    QTEST(number + (line->kind() == CodeLine::Kind::Name ? " in its house" : ""), "line_above");
  }

  void what_is_taken_back_is_on_show_again() {
    TestCanvas canvas("a = 1\nb = 1\nc = 1\nd = 1\ne = 1\n");
    SceneCompare& compare = canvas.scene().compare();
    compare.compare_clipboard_contents("a = 2\nb = 1\nc = 2\nd = 1\ne = 2\n");
    compare.go_to_next_item();
    compare.accept_diff_info();
    compare.accept_diff_info();
    for (int count : {2, 3}) {
      canvas.scene().undo().undo();
      QTRY_COMPARE(compare.diff_lines().size(), count);
      QCOMPARE(compare.compare_result_index(), 0);
    }
  }

  void a_function_with_a_new_header_keeps_its_columns() {
    TestCanvas canvas("def a():\n    b = 1\n    c = 1\n");
    const HousePtr house = canvas.line(1)->house();
    canvas.scene().document().begin_column(canvas.line(3));
    canvas.scene().compare().compare_clipboard_contents(
        "@d\ndef a(e: int):\n    b = 1\n    c = 1\n");
    canvas.scene().compare().accept_diff_info_all();
    QCOMPARE(canvas.line(2)->house(), house);
    QCOMPARE(canvas.line(4)->upitem(), house->list0().value(1));
  }

  void the_right_lines_change_after_the_user_has_typed() {
    QString text;
    for (int i = 0; i < 40; ++i) text += QString("def f%1():\n    return %1\n\n\n").arg(i);
    QString other = text;
    other.replace("return 10\n", "return 'ten'\n").replace("return 20\n", "return 'twenty'\n");
    TestCanvas canvas(text);
    show(canvas);
    const CanvasDocument& document = canvas.scene().document();
    SceneCompare& compare = canvas.scene().compare();
    QVERIFY(compare.compare_clipboard_contents(other));
    QCOMPARE(compare.diff_lines().size(), 2);
    compare.go_to_next_item(-1);
    put_cursor(canvas, "|" + text);
    type(canvas.view(), "a = 1<Return>b = 2<Return>c = 3<Return>");
    compare.accept_diff_info();
    const QString accepted =
        "a = 1\nb = 2\nc = 3\n" + QString(text).replace("return 20\n", "return 'twenty'\n");
    QCOMPARE(document.text(), accepted);

    // What he has changed in the lines that go is shown before it goes.
    compare.go_to_next_item();  // his own lines are a difference, too
    put_cursor(canvas, QString(accepted).replace("return 10\n", "return 10|\n"));
    type(canvas.view(), "00");
    const QString typed = document.text();
    QVERIFY(typed.contains("return 1000\n"));
    compare.accept_diff_info();
    QCOMPARE(document.text(), typed);
    compare.accept_diff_info();
    QCOMPARE(document.text(), QString(typed).replace("return 1000\n", "return 'ten'\n"));
  }

  void equal_differences_are_told_apart() {
    TestCanvas canvas("def f():\n    '''a\n    b\n    c'''\n");
    SceneCompare& compare = canvas.scene().compare();
    compare.compare_clipboard_contents("def f():\n    '''a\n\n    b\n\n    c'''\n");
    compare.go_to_next_item(-1);
    add_line(canvas, 0, "x = 1");
    compare.accept_diff_info();
    QCOMPARE(canvas.scene().document().text(), "x = 1\ndef f():\n    '''a\n    b\n\n    c'''\n");
  }
};

const AddTest<SceneCompareTest> add("scene_compare_test");
#include "scene_compare_test.moc"
