#include <QClipboard>

#include "canvas/document/canvas_tree.h"
#include "canvas/document/document_check.h"
#include "canvas/editing/text_change.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/test_canvas.h"
#include "pointer.h"
#include "test_registry.h"

namespace {

using Cursor = LineCursor;

// A line of the file, or behind the last one the empty place in its house.
LinePtr line_or_placeholder(TestCanvas& canvas, int number) {
  if (const LinePtr line = canvas.line(number)) return line;
  const LinePtr last = number > 1 ? canvas.line(number - 1) : nullptr;
  const HousePtr house = last ? last->house() : canvas.scene().document().structure_house();
  return house ? house->list0().first()->list0().first() : nullptr;
}

void set_up(TestCanvas& canvas, const QString& text) {
  CanvasScene& scene = canvas.scene();
  QList<Cursor> marks;
  QList<LinePtr> selected;
  int number = 0;
  for (QString line : text.split('\n')) {
    const LinePtr place = line_or_placeholder(canvas, ++number);
    if (line.contains(u'§')) selected += place;
    line.remove(u'§');
    for (qsizetype at; (at = line.indexOf('|')) >= 0; line.remove(at, 1))
      marks += {place, std::max(int(at - place->white_space().size()), 0)};
  }
  if (marks.size() == 1) scene.edit().enter(marks[0]);
  if (marks.size() == 2) scene.highlighted_text().select(marks[1], marks[0]);
  scene.selection().selected_item_lines = selected;
}

QString without_marks(QString text) {
  static const QRegularExpression mark("[|§▲▼]");
  return text.remove(mark);
}

// With the text cursor.
QString text_of(CanvasScene& scene) {
  const auto cursor = scene.edit().text_cursor();
  QString text;
  for (const LinePtr& line : scene.document().item_line_list_as_codelineno()) {
    QString source = line->source();
    if (cursor && (cursor->line == line || cursor->line->line_mapping() == line))
      source.insert(line->white_space().size() + cursor->index, '|');
    text += source + '\n';
  }
  if (cursor && cursor->line->kind() == CodeLine::Kind::Placeholder) text += "(placeholder)";
  return text;
}

}  // namespace

// Lines that are cut, copied, pasted, deleted, indented and dragged. In the texts "|" is the text
// cursor, a second one the other end of what is marked, and "§" stands before selected lines. Lines
// are dropped on the upper half of the one with "▲", or on the lower half of the one with "▼".
class LinePlacerTest : public QObject {
  Q_OBJECT

 private slots:
  void each_edit_gives_its_text_and_one_undo_takes_it_back_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("clipboard");
    QTest::addColumn<QString>("edit");
    QTest::addColumn<QString>("expected");
    const auto paste = [](const char* name, const char* text, const char* clipboard,
                          const char* expected) {
      QTest::newRow(name) << QString(text) << QString(clipboard) << "paste" << QString(expected);
    };
    paste("a word", "a = |1\n", "2 + ", "a = 2 + |1\n");
    paste("over marked text", "a = |bc|d\n", "x", "a = x|d\n");
    paste("over text marked across lines", "a = |b\nc\nd = |e\n", "x", "a = x|e\n");
    paste("a whole line above", "if a:\n    |b\n", "    x = 1\n", "if a:\n    x = 1\n    |b\n");
    paste("a whole line above a header", "|def f():\n    a\n", "x = 1\n",
          "x = 1\n|def f():\n    a\n");
    paste("lines into a line", "f(|b)\n", "a\nc", "f(a\nc|b)\n");
    paste("a function into a class",
          "class A:\n    def f(self):\n        pass\n|\n    def h(self):\n        pass\n",
          "@cached\ndef g(self):\n    return 1\n",
          "class A:\n    def f(self):\n        pass\n    @cached\n    def g(self):\n        return "
          "1\n|\n    def h(self):\n        pass\n");
    paste("a method to the outside", "a\n|b\n",
          "    def g():\n        if x:\n            y\n        z\n",
          "a\ndef g():\n    if x:\n        y\n    z\n|b\n");
    paste("a function behind a header", "def f():|\n", "\n    a\n    b\n",
          "def f():\n    a\n    b\n    |\n");
    paste("into an empty function", "x\ndef f():\n|", "a\n", "x\ndef f():\n    a|\n");
    paste("text marked from within a line", "if a:\n    |\n", "if b:\n        c\n    d",
          "if a:\n    if b:\n        c\n    d|\n");
    paste("statements marked from within a line", "if a:\n    b = |\n", "1\n    c = 2\n",
          "if a:\n    b = 1\n    c = 2\n    |\n");
    paste("CR LF, CR and tabs", "|x\n", "if a:\r\n\tb\t= 'c\td'  # e\tf\r\tg\r\n",
          "if a:\n    b    = 'c\td'  # e\tf\n    g\n|x\n");
    paste("odd blanks into a line", "a |\n", "=\u00a0b +\u3000\u200b'\u3000'  # \u00a0",
          "a = b + '\u3000'  # \u00a0|\n");
    paste("odd blanks in several lines", "|x\n",
          "if a:\n\u00a0\u00a0\u00a0\u00a0b\u2003= '''\u3000\n\u3000'''\n",
          "if a:\n    b = '''\u3000\n\u3000'''\n|x\n");
    paste("behind the odd blank of a text", "'''\n\u3000|a'''\n", "b\nc", "'''\n\u3000b\nc|a'''\n");
    paste("blanks into a file with tabs", "if a:\n\tb\n\t|\n", "if c:\n    d\n",
          "if a:\n\tb\n\tif c:\n\t\td\n\t|\n");
    paste("lines without a last line end into a file with tabs", "if a:\n\tb\n\t|\n", "\tc\n\td",
          "if a:\n\tb\n\tc\n\td|\n");
    paste(
        "strings over several lines", "if a:\n    |b\n",
        "s = '''\nx\n\ty'''\ndef f():\n    \"\"\"One.\n\n    Two.\"\"\"\n",
        "if a:\n    s = '''\nx\n\ty'''\n    def f():\n        \"\"\"One.\n\n        Two.\"\"\"\n   "
        " |b\n");
    paste("into a string", "s = '''a|b'''\n", "\n  c\n\td", "s = '''a\n  c\n\td|b'''\n");
    paste("blanks into a string", "'''|\nb'''\n", "a\n  ", "'''a\n  |\nb'''\n");
    paste("blank lines with blanks", "if a:\n    |b\n", "    c\n  \n\n    d\n",
          "if a:\n    c\n  \n\n    d\n    |b\n");
    paste("an empty file", "|", "def f():\n    a\n", "def f():\n    a|\n");
    paste("over the whole file", "|a\nb|\n", "c\nif d:\n    e\n", "c\nif d:\n    e|\n");
    paste("over a header with lines below", "if a:\n    |if b:|\n        c\n",
          "while b:", "if a:\n    while b:|\n        c\n");
    paste("over whole lines at the end of a block", "if a:\n    |b\n|else:\n    c\n",
          "d\nif e:\n    f\n", "if a:\n    d\n    if e:\n        f\n|else:\n    c\n");
    paste("over the whole file, which is one line", "|a|\n", "b\n", "b|\n");

    const auto edit = [](const char* name, const char* words, const char* text,
                         const char* expected) {
      QTest::newRow(name) << QString(text) << "" << QString(words) << QString(expected);
    };
    edit("delete selected lines", "delete", "a\n§b\n§c|\nd\n", "a\n|d\n");
    edit("delete a function", "delete",
         "@one\n@two(\n    2)\n# why\n§def f():\n    def g():\n        a\n    b\nc\n", "|c\n");
    edit("delete the last line of a function", "delete", "def f():\n    §a|\nb\n",
         "def f():\nb\n(placeholder)");
    edit("delete everything", "delete", "§def f():\n    a|\n§b\n", "(placeholder)");
    edit("delete marked text", "delete", "ab|cd|e\n", "ab|e\n");
    edit("delete marked lines at the end of a block", "delete", "if a:\n    b\n    |c\n|d\n",
         "if a:\n    b\n|d\n");
    edit("copy and delete them, and paste them there", "copy delete paste",
         "if a:\n    b\n    |c\n|d\n", "if a:\n    b\n    c\n|d\n");
    edit("cut the current line", "cut", "a\n    b|\nc\n", "a\n|c\n");
    edit("cut and paste", "cut paste", "if a:\n    |b\n    c\n", "if a:\n    b\n    |c\n");
    edit("cut and paste a function", "cut paste",
         "class A:\n    @x\n    def |f(self):\n        b\n\n    def g(self):\n        c\n",
         "class A:\n    @x\n    def f(self):\n        b\n|\n    def g(self):\n        c\n");
    edit("cut and paste the end of a block", "cut paste", "if a:\n    b\n    c|\nd\n",
         "if a:\n    b\n    c\n|d\n");
    edit("cut and paste the end of a function", "cut paste paste",
         "def f():\n    if a:\n        b\n    c|\n\n\nd\n",
         "def f():\n    if a:\n        b\n    c\n    |c\n\n\nd\n");
    edit("cut the last lines of a function and paste them twice", "cut paste paste",
         "def f():\n    a\n    §b\n    §c|\nd\n",
         "def f():\n    a\n    b\n    c\n    |b\n    c\nd\n");
    edit("cut and paste the last method", "cut paste",
         "class A:\n    def f(self):\n        b\n\n    def |g(self):\n        c\n\n\nd\n",
         "class A:\n    def f(self):\n        b\n\n    |def g(self):\n        c\n\n\nd\n");
    edit("cut and paste all of a function", "cut paste", "def f():\n    a|\nb\n",
         "def f():\n    |a\nb\n");
    edit("cut and paste the first line", "cut paste", "|a\nb\n", "a\n|b\n");
    edit("copy and paste a line from within", "copy paste", "if a:\n    b| = 1\nc\n",
         "if a:\n    b = 1\n    b| = 1\nc\n");
    edit("copy and paste lines", "copy paste", "if a:\n    §|b\n        §c\n",
         "if a:\n    b\n        c\n    |b\n        c\n");
    edit("copy and paste with tabs", "copy paste", "§|if a:\n§\tb\n", "if a:\n\tb\n|if a:\n\tb\n");
    edit("indent lines", "indent", "§a\n§\n§b\n", "    a\n\n    b\n");
    edit("indent lines marked down to the next one", "indent", "|a\nb\n|c\n", "    |a\n    b\nc\n");
    edit("indent a line in edit", "indent", "def f():\n    a|b\n", "def f():\n        a|b\n");
    edit("indent a function", "indent", "@x\ndef |f():\n    s = '''\n  t'''\nb\n",
         "    @x\n    def |f():\n        s = '''\n  t'''\nb\n");
    edit("dedent", "dedent", "if a:\n    |b\n", "if a:\n|b\n");
    edit("dedent a function at the edge", "dedent", "def f()|:\n    a\n", "def f()|:\n    a\n");
  }

  void each_edit_gives_its_text_and_one_undo_takes_it_back() {
    QFETCH(QString, text);
    QFETCH(QString, clipboard);
    QFETCH(QString, edit);
    const QString start = without_marks(text);
    TestCanvas canvas(start);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    CanvasScene& scene = canvas.scene();
    set_up(canvas, text);
    QGuiApplication::clipboard()->setText(clipboard);
    QStringList words = edit.split(' ');
    for (const QString& word : words) {
      if (word == "delete") scene.clipboard().delete_act();
      if (word == "cut") scene.clipboard().cut_itemss();
      if (word == "copy") scene.clipboard().copy_words_flag_fun();
      if (word == "paste") scene.placer().paste_stored_item_lines();
      if (word == "indent") scene.placer().voice_indent();
      if (word == "dedent") scene.placer().voice_dedent();
    }
    QTEST(text_of(scene), "expected");
    QCOMPARE(fault_of(scene.document()), "");
    // A new line is indented for text. Without it no blanks are left.
    static const QRegularExpression unused_blanks("(?<=\\n)[ \\t]+(?=\\|\\n)");
    const QString result = clipboard.endsWith('\n') && !text.contains(unused_blanks)
                               ? without_marks(text_of(scene).remove(unused_blanks))
                               : scene.document().text();
    scene.edit().leave();
    QCOMPARE(scene.document().text(), result);
    const qsizetype steps = canvas.widget.undo_stack.count();
    QCOMPARE(fault_of_undo(canvas, start), "");
    words.removeAll("copy");
    QCOMPARE(steps, result == start && words.size() == 1 ? 0 : words.size());
  }

  void what_was_cut_goes_back_into_its_column() {
    TestCanvas canvas("a\nb\nc\n");
    canvas.scene().columns().recreate_column_group_from_line(canvas.line(2));
    canvas.scene().edit().enter({canvas.line(2), 0});
    canvas.scene().clipboard().cut_itemss();
    canvas.scene().placer().paste_stored_item_lines();
    canvas.scene().undo().undo();
    canvas.scene().undo().redo();
    QCOMPARE(canvas.scene().document().text(), "a\nb\nc\n");
    QCOMPARE(canvas.line(2)->upitem(), canvas.line(3)->upitem());
    QVERIFY(canvas.line(2)->upitem() != canvas.line(1)->upitem());
  }

  void lines_go_where_they_are_dropped_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("clipboard");  // else the selected or marked lines are dragged
    QTest::addColumn<QString>("expected");
    const auto row = [](const char* name, const char* text, const char* clipboard,
                        const char* expected) {
      QTest::newRow(name) << QString(text) << QString(clipboard) << QString(expected);
    };
    row("a line up", "▲a\nb\n§c\n", "", "c\na\nb\n");
    row("lines down", "§a\nb\n§c\n▼d\n", "", "b\nd\na\nc\n");
    row("lines with marked text", "a\nb| + 1\nc = |2\nd▼\n", "", "a\nd\nb + 1\nc = 2\n");
    row("marked whole lines", "|a\nb\n|c\nd▼\n", "", "c\nd\na\nb\n");
    row("on itself", "a\n§▼b\nc\n", "", "a\nb\nc\n");
    row("into a block", "§a\nif b:\n▼    c\nd\n", "", "if b:\n    c\n    a\nd\n");
    row("below a colon", "§a\n▼if b:\n    c\n", "", "if b:\n    a\n    c\n");
    row("before an else", "§a\nif b:\n    c\n▲else:\n    d\n", "",
        "if b:\n    c\n    a\nelse:\n    d\n");
    row("a function into a class",
        "@x\n§def f():\n    \"\"\"One.\n    Two.\"\"\"\nclass A:\n    a\n▼    b\n", "",
        "class A:\n    a\n    b\n    @x\n    def f():\n        \"\"\"One.\n        Two.\"\"\"\n");
    row("a function with its blank lines", "a\n\n\n§def f():\n    b\n\n\n▼def g():\n    c\n", "",
        "a\n\n\ndef g():\n    c\n\n\ndef f():\n    b\n");
    row("the first function", "§def f():\n    a\n\n\ndef g():\n    b\n\n\n▼c\n", "",
        "def g():\n    b\n\n\nc\n\n\ndef f():\n    a\n");
    row("a function from the end of the file to its beginning",
        "▲def f():\n    a\n\n\n@x\n§def g():\n    b\n", "",
        "@x\ndef g():\n    b\n\n\ndef f():\n    a\n");
    row("a method below a blank line",
        "class A:\n    def f():\n        a\n\n▲    def g():\n        b\n\n§    def h():\n        "
        "c\n",
        "",
        "class A:\n    def f():\n        a\n\n    def h():\n        c\n\n    def g():\n        "
        "b\n");
    row("a method out of its class", "class A:\n§    def f():\n        a\n▼b\n", "",
        "class A:\nb\ndef f():\n    a\n");
    row("a function into itself", "§def f():\n▼    a\nb\n", "", "def f():\n    a\nb\n");
    row("above a decorated function", "@x\n@y(\n    1)\n▲def f():\n    a\n§b\n", "",
        "b\n@x\n@y(\n    1)\ndef f():\n    a\n");
    row("a method between a method and its decorators",
        "class A:\n    @x\n▼    @y\n    def f():\n        a\n§    def g():\n        b\n", "",
        "class A:\n    def g():\n        b\n    @x\n    @y\n    def f():\n        a\n");
    row("behind a function", "§a\n▼def f():\n    b\nc\n", "", "def f():\n    b\na\nc\n");
    row("between tabs and blanks", "if a:\n    b\n§    c\nif d:\n▼\te\n", "",
        "if a:\n    b\nif d:\n\te\n\tc\n");
    row("the parameters of a header", "def f(\n▲    a,\n§    b,\n    c):\n    d\n", "",
        "def f(\n    b,\n    a,\n    c):\n    d\n");
    row("a function between the lines of a text",
        "\"\"\"One.\n▼Two.\n\"\"\"\na\n§def f():\n    b\n", "",
        "\"\"\"One.\nTwo.\n\"\"\"\ndef f():\n    b\na\n");
    row("a line between two that belong together", "▼a = b + \\\n    c\n§d\ne\n", "",
        "a = b + \\\n    c\nd\ne\n");
    row("entries into a list", "a = [\n▼    b,\n]\n", "    c,\n", "a = [\n    b,\n    c,\n]\n");
    row("entries into a decorator", "@x(\n▼    1,\n)\ndef f():\n    a\n", "    2,\n",
        "@x(\n    1,\n    2,\n)\ndef f():\n    a\n");
    row("a line into a decorator", "@x(\n▼    1,\n)\ndef f():\n    a\n§b\n", "",
        "b\n@x(\n    1,\n)\ndef f():\n    a\n");
    row("pasted lines", "a\ndef f():\n▲    b\n", "if x:\n\ty\r\n\n",
        "a\ndef f():\n    if x:\n        y\n\n    b\n");
    row("into a block of two blanks", "if a:\n▲  b\n", "c\n", "if a:\n  c\n  b\n");
    row("pasted lines below a long header", "def f(a,\n▲      b):\n    c\n", "    x\n",
        "def f(a,\n      b):\n    x\n    c\n");
  }

  void lines_go_where_they_are_dropped() {
    QFETCH(QString, text);
    QFETCH(QString, clipboard);
    const QString start = without_marks(text);
    TestCanvas canvas(start);
    CanvasScene& scene = canvas.scene();
    const bool is_above = text.contains(u'▲');
    const int number = text.first(text.indexOf(is_above ? u'▲' : u'▼')).count('\n') + 1;
    set_up(canvas, text.remove(u'▲').remove(u'▼'));
    QGuiApplication::clipboard()->setText(clipboard);
    if (clipboard.isEmpty()) {
      const QList<LinePtr>& selected = scene.selection().selected_item_lines;
      scene.posline = selected.isEmpty() ? scene.highlighted_text().ranges()[0].line : selected[0];
      scene.placer().mouseMove_drag_handle();
    } else {
      scene.placer().paste_stored_item_lines();
    }
    QCOMPARE(scene.document().text(), start);
    const CodeLine& target = *canvas.line(number);
    const QPointF point(target.left() + 1, target.top() + target.h * (is_above ? 0.3 : 0.9));
    scene.placer().fangzhi_items_followed(scene.placer().get_insert_position(point, nullptr));
    QTEST(scene.document().text(), "expected");
    QCOMPARE(fault_of(scene.document()), "");
    QVERIFY(scene.placer().items_followed.isEmpty());
    if (!clipboard.isEmpty())  // typing goes on there
      QCOMPARE(scene.edit().text_cursor()->line, scene.placer().inserted_lines.first());
    scene.edit().leave();
    const QString result = scene.document().text();
    QCOMPARE(canvas.widget.undo_stack.count(), result == start ? 0 : 1);
    QCOMPARE(fault_of_undo(canvas, start), "");
  }

  void the_mouse_drags_and_drops_lines() {
    TestCanvas canvas("a = 1\nb = 2\nc = 3\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    QWidget* viewport = canvas.view().viewport();
    const auto place = [&](int number, double height) {
      const CodeLine& line = *canvas.line(number);
      return canvas.view().mapFromScene(QPointF(line.left() + 20, line.top() + line.h * height));
    };
    const QPoint start = place(1, 0.5);
    const QPoint end = place(3, 0.9);
    QTest::mousePress(viewport, Qt::LeftButton, Qt::ShiftModifier, start);
    QTest::mouseMove(viewport, end);
    QCOMPARE(canvas.scene().placer().items_followed.size(), 1);
    QTest::mouseRelease(viewport, Qt::LeftButton, Qt::ShiftModifier, end);
    QCOMPARE(canvas.scene().document().text(), "b = 2\nc = 3\na = 1\n");

    TestCanvas other("d = 4\n");
    other.widget.resize(300, 300);
    other.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&other.widget));
    const QPoint there = viewport->mapFromGlobal(other.widget.mapToGlobal(QPoint(150, 150)));
    QTest::mousePress(viewport, Qt::LeftButton, Qt::ShiftModifier, start);
    QTest::mouseMove(viewport, there);
    QTest::mouseRelease(viewport, Qt::LeftButton, Qt::ShiftModifier, there);
    QCOMPARE(canvas.scene().document().text(), "b = 2\nc = 3\na = 1\n");
    QVERIFY(canvas.scene().placer().items_followed.isEmpty());

    canvas.scene().edit().leave();
    QGuiApplication::clipboard()->setText("d = 4");
    canvas.scene().placer().paste_stored_item_lines();
    QTest::mouseClick(viewport, Qt::RightButton, {}, end);
    QTest::mouseClick(viewport, Qt::LeftButton, {}, end);
    QCOMPARE(canvas.scene().document().text(), "b = 2\nc = 3\na = 1\n");
    canvas.scene().edit().leave();
    canvas.scene().placer().paste_stored_item_lines();
    QTest::mouseClick(viewport, Qt::LeftButton, {}, place(1, 0.2));
    QCOMPARE(canvas.scene().document().text(), "d = 4\nb = 2\nc = 3\na = 1\n");
  }

  void a_house_that_is_moved_among_houses_leaves_the_file_alone() {
    const QString text = "def f():\n    a\ndef g():\n    b\ndef h():\n    c\n";
    TestCanvas canvas(text);
    CanvasScene& scene = canvas.scene();
    const HousePtr f = canvas.line(1)->house();
    const HousePtr h = canvas.line(5)->house();
    const auto drop_house = [&](const HousePtr& house, const QPointF& point) {
      scene.poshouse = house;
      scene.placer().voice_move_house();
      scene.placer().fangzhi_items_followed(scene.placer().get_insert_position(point, nullptr));
      QCOMPARE(scene.document().text(), text);
    };
    drop_house(h, {f->right() + 3, f->top() + 2});
    QCOMPARE(rectcategory(*h), QList({1, 0, 0, 1}));
    drop_house(f, {h->right() + 3, h->top() + 2});
    QCOMPARE(rectcategory(*f), QList({1, 0, 0, 1}));
    drop_house(f, {f->left() + 3, f->top() + 2});  // on itself
    QCOMPARE(rectcategory(*f), QList({1, 0, 0, 1}));
    const BoxPtr row = f->upitem()->upitem()->upitem();
    drop_house(f, {row->left() + 3, row->top() - 3});
    QCOMPARE(rectcategory(*f), QList({1, 0, 0, 0}));
    QCOMPARE(rectcategory(*h), QList({2, 0, 0, 0}));
    QCOMPARE(canvas.widget.undo_stack.count(), 0);

    scene.poshouse = h;  // next to a line its text goes along
    scene.placer().voice_move_house();
    scene.placer().fangzhi_items_followed({f, canvas.line(2), 0});
    QCOMPARE(scene.document().text(),
             "def f():\n    def h():\n        c\n    a\ndef g():\n    b\n");
  }

  void pasted_lines_follow_a_pointer_whose_function_has_gone() {
    TestCanvas canvas("a\n");
    canvas.widget.show();
    change_text(canvas.scene(), "a\ndef f():\n    b\n");
    const QRectF name = row_of(*canvas.line(2)->house()->name_line());
    move_pointer(canvas.view(), canvas.view().mapFromScene(name.center()));
    canvas.scene().undo().undo();
    canvas.set_line(1, "c");  // no step can bring it back
    QGuiApplication::clipboard()->setText("c\n");
    canvas.scene().placer().paste_stored_item_lines();
    QCOMPARE(canvas.scene().placer().items_followed.size(), 1);
    canvas.widget.grab();
  }

  void a_line_that_began_a_column_can_go_below_the_next_one() {
    TestCanvas canvas("def f(a,\n      b):\n    c\nd\n");
    CanvasScene& scene = canvas.scene();
    scene.columns().recreate_column_group_from_line(canvas.line(3));
    canvas.set_line(1, "f(a,");
    scene.undo().undo();  // the function comes back with its columns
    scene.placer().items_followed = {canvas.line(2)};
    scene.placer().fangzhi_items_followed({scene.document().structure_house(), canvas.line(4), 0});
    QCOMPARE(scene.document().text(), "def f(a,\n    c\nb):\nd\n");
    QCOMPARE(fault_of(scene.document()), "");
  }

  void a_paste_can_still_go_elsewhere() {
    TestCanvas canvas("a\ndef f():\n    b\n");
    CanvasScene& scene = canvas.scene();
    const HousePtr house = canvas.line(2)->house();
    QGuiApplication::clipboard()->setText("x\ny\n");
    scene.edit().enter({canvas.line(1), 1});
    scene.placer().paste_stored_item_lines();
    QCOMPARE(scene.document().text(), "ax\ny\n\ndef f():\n    b\n");
    scene.placer().fangzhi_items_followed({house, house->list0()[0]->list0()[0], 0});
    QCOMPARE(scene.document().text(), "a\ndef f():\n    x\n    y\n    b\n");
    QVERIFY(scene.placer().inserted_lines == QList({canvas.line(3), canvas.line(4)}));

    const auto place = [&](const LinePtr& line, int side) {
      scene.placer().take_text(QGuiApplication::clipboard()->text());
      scene.placer().insert_flow_houses3_into_canvas_scene({get_uphouse(*line), line, side});
    };
    QGuiApplication::clipboard()->setText("z");
    place(canvas.line(3), 0);
    place(canvas.line(4), 1);
    scene.columns().recreate_column_group_from_line(canvas.line(6));  // the end is in the last one
    place(canvas.line(3), 2);
    scene.document().join_column(house->list0()[1]);
    place(canvas.line(3), 3);
    QCOMPARE(scene.document().text(), "a\ndef f():\n    z\n    x\n    z\n    y\n    b\n    z\nz\n");
    QCOMPARE(fault_of(scene.document()), "");
    while (canvas.widget.undo_stack.canUndo()) scene.undo().undo();
    QCOMPARE(scene.document().text(), "a\ndef f():\n    b\n");
  }

  void only_a_comparison_deletes_headers_alone() {
    TestCanvas canvas("a\ndef f():\n    b\n");
    CanvasScene& scene = canvas.scene();
    scene.highlighted_text().select({canvas.line(1), 0}, {canvas.line(1), 1});
    QVERIFY(scene.compare().compare_clipboard_contents("a\n    b\n"));
    scene.clipboard().delete_act();
    QCOMPARE(scene.document().text(), "a\ndef f():\n    b\n");
    scene.compare().go_to_next_item();
    scene.clipboard().delete_act();
    QCOMPARE(scene.document().text(), "a\n    b\n");
    QCOMPARE(fault_of(scene.document()), "");
    scene.undo().undo();
    scene.selection() = {{canvas.line(2), canvas.line(0)}};
    scene.clipboard().delete_act();
    QCOMPARE(scene.document().text(), "a\n");
  }

  void copied_text_is_plain_and_whole() {
    TestCanvas canvas("a\nclass A:\n    def f():\n        b\n    @x\n    def g():\n        c\n");
    CanvasScene& scene = canvas.scene();
    QClipboard& clipboard = *QGuiApplication::clipboard();
    clipboard.setText("old");
    QCOMPARE(scene.clipboard().copy_words_flag_fun(), "");
    QCOMPARE(clipboard.text(), "old");
    scene.selection().selected_item_lines = {canvas.line(3), canvas.line(1)};
    QCOMPARE(scene.clipboard().copy_words_flag_fun(), "a\n    def f():\n        b\n");
    QCOMPARE(clipboard.text(), "a\n    def f():\n        b\n");
    scene.poshouse = canvas.line(6)->house();
    scene.clipboard().copy_content_of_house();
    QCOMPARE(clipboard.text(), "    @x\n    def g():\n        c\n");
    scene.selection().clear();
    scene.posline = canvas.line(3);
    QCOMPARE(scene.clipboard().copy_words_flag_fun(), "    def f():\n");
    QCOMPARE(scene.clipboard().copy_with_content_of_house(), "    def f():\n        b\n");
  }
};

const AddTest<LinePlacerTest> add("line_placer_test");
#include "line_placer_test.moc"
