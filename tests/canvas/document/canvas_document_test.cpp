/*
 * Builds CanvasDocuments from short Python texts, edits them and checks how lines are sorted into
 * nested houses and columns, and how they turn back into text. Most tests follow one path: look up
 * a line by its number, change, take or insert it through the document, call settle(), then
 * compare outline() or text() with what is expected. Numbers move with each edit, so a line that
 * is needed later is held as a pointer. fault_of() is asked as well after many edits, and an empty
 * answer means that it found nothing wrong.
 */
#include "canvas/document/canvas_document.h"

#include "canvas/document/canvas_tree.h"
#include "canvas/document/indent_lines.h"
#include "canvas/document/structure_lines.h"
#include "document_check.h"
#include "test_registry.h"

namespace {

// The numbers of the lines, those of a house in brackets behind its header, with "|" between its
// columns and "_" for a placeholder.
QString outline(const House& house) {
  // A header's house is written by a call of this same function, so brackets nest as deep as the
  // houses do. A placeholder is told by its kind and never by its number: "def f():" without a
  // body gives "1(_)".
  QStringList columns;
  for (const ColumnPtr& column : house.list0()) {
    QStringList lines;
    for (const LinePtr& line : column->list0()) {
      const bool is_placeholder = line->kind() == CodeLine::Kind::Placeholder;
      const HousePtr inner = line->house();
      lines += (is_placeholder ? "_" : QString::number(line->codelineno_with_comment())) +
               (inner ? "(" + outline(*inner) + ")" : "");
    }
    columns += lines.join(' ');
  }
  return columns.join(" | ");
}
QString outline(const CanvasDocument& document) { return outline(*document.structure_house()); }

// Numbers start at 1 and hold only for the moment of the call. In the test about a house that
// stays with its header, the same body line is number 3 at first and number 7 later.
LinePtr line(const CanvasDocument& document, int number) {
  return document.get_item_line_by_lineno_in_pyfile(number);
}

const QString two_classes =
    "class A:\n    def f(self):\n        pass\n    def g(self):\n        pass\nclass B:\n    x = "
    "1\n";

}  // namespace

// Qt Test runs the private slots as tests, and a slot whose name ends in _data fills the table for
// the slot with the same name before it. As the class has Q_OBJECT and stands in a .cpp file, the
// .moc file has to be included below it.
class CanvasDocumentTest : public QObject {
  Q_OBJECT

 private slots:
  void code_stands_in_the_houses_of_its_functions_and_classes_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("houses");
    const auto row = [](const char* name, const QString& text, const char* houses) {
      QTest::newRow(name) << text << QString(houses);
    };
    // Even a document without text has an outermost house with one line to type in, the
    // placeholder.
    row("empty file", "", "_");
    row("nested", "a\ndef f():\n  def g():\n    b\n  c\nd", "1 2(3(4) 5) 6");
    // An "if" opens no house, so the def inside it is written at the level of the "if", and only
    // the def has brackets.
    row("other blocks", "if a:\n  def f():\n    b\n  c", "1 2(3) 4");
    row("no body", "def f():\nclass C:\n", "1(_) 2(_)");
    row("body on the same line", "def f(): pass\nclass C: a = {1:\n 2}\nb", "1 2 3 4");
    row("continued header", "def f(a,\nb):\n  c\nd", "1(2 3) 4");
    row("comments and blank lines at the end", "def f():\n  a\n\n  # b\n\n# c\nd",
        "1(2 3 4) 5 6 7");
    row("between inner houses", "class C:\n  def f():\n    a\n\n  # g\n  def g():\n    b\n\n\n",
        "1(2(3) 4 5 6(7)) 8 9");
    row("comment before the body", "def f():\n# a\n  b", "1(2 3)");
    // Between the quotes neither the "def g():" opens a house nor the lines at the margin close
    // one.
    row("text in a string", "def f():\n  '''\ndef g():\n  a\n'''\n  b\nc", "1(2 3 4 5 6) 7");
    // A bracket, backslash or quote that is never closed must not swallow the functions below it.
    // This and the next two rows have a def behind such a line, and it gets its house all the
    // same.
    row("unfinished call", "foo(\ndef f():\n  a\n", "1 2(3)");
    row("unfinished sum", "a = \\\ndef f():\n  a\n", "1 2(3)");
    row("unfinished docstring", "def f():\n  '''\n  a\ndef g():\n  b\n", "1(2 3) 4(5)");
    row("tabs", "class C:\n\tdef f():\n\t\ta\n\tb", "1(2(3) 4)");
    row("tabs as 8 blanks", "class C:\n    def f():\n\ta\n    b", "1(2(3) 4)");
    row("form feeds", "\fclass C:\n\f\n\f  a\n\fb", "1(2 3) 4");
  }

  // Besides the houses, each row checks that text() gives back the text unchanged, with its tabs,
  // form feeds and unfinished lines.
  void code_stands_in_the_houses_of_its_functions_and_classes() {
    QFETCH(const QString, text);
    const CanvasDocument document(text);
    QTEST(outline(document), "houses");
    QCOMPARE(document.text(), text);
    QCOMPARE(fault_of(document), "");
  }

  void houses_open_and_close_as_the_text_says() {
    CanvasDocument document(two_classes);
    QCOMPARE(outline(document), "1(2(3) 4(5)) 6(7)");
    const QList<LinePtr> lines = document.item_line_list_as_codelineno();
    // Changes one line, settles, notes the outline, then puts the old text back and settles again.
    // The noted outline is returned only if the first one has come back too, so one comparison
    // covers both the opening and the closing of houses.
    const auto outline_with = [&](int number, const QString& text) {
      // toString() makes a copy to restore from, as set_text() replaces the text of the line right
      // after.
      const QString before = line(document, number)->text_find().toString();
      document.set_text(line(document, number), text);
      document.settle();
      const QString changed = outline(document);
      if (const QString fault = fault_of(document); !fault.isEmpty()) return fault;
      document.set_text(line(document, number), before);
      document.settle();
      return outline(document) == "1(2(3) 4(5)) 6(7)" ? changed : "not restored";
    };
    QCOMPARE(outline_with(1, "if A:"), "1 2(3) 4(5) 6(7)");
    QCOMPARE(outline_with(1, "# class A:"), "1 2(3) 4(5) 6(7)");
    QCOMPARE(outline_with(2, "def f(self): pass"), "1(2 3 4(5)) 6(7)");
    QCOMPARE(outline_with(3, "'''"), "1(2(3) 4(5)) 6(7)");
    QCOMPARE(outline_with(6, "x = ("), "1(2(3) 4(5)) 6 7");
    QCOMPARE(outline_with(7, "def h():"), "1(2(3) 4(5)) 6(7(_))");
    // The pointers are compared, so after all these changes the lines must be the same objects in
    // the same order, not new ones with equal text.
    QVERIFY(document.item_line_list_as_codelineno() == lines);
  }

  void a_header_can_be_changed_by_either_of_its_lines() {
    CanvasDocument document(two_classes);
    const LinePtr header = line(document, 2);
    // The house has a name line of its own beside the header in the text. line_mapping() leads
    // from the name line to the header and is null on the header, while get_another_name_line()
    // goes both ways.
    const LinePtr name_line = header->house()->name_line();
    QVERIFY(name_line->line_mapping() == header && !header->line_mapping());
    QVERIFY(get_another_name_line(*header) == name_line &&
            get_another_name_line(*name_line) == header);
    document.set_text(name_line, "def first(self):");
    document.settle();
    QCOMPARE(header->text_find(), u"def first(self):");
    document.set_text(header, "def last(self):");
    document.set_indent(header, 5);
    document.settle();
    QCOMPARE(name_line->source(), "     def last(self):");
    QCOMPARE(header_name(*name_line), "last");
  }

  void a_house_stays_with_its_header() {
    CanvasDocument document(two_classes);
    const LinePtr header = line(document, 2);
    const HousePtr house = header->house();
    const LinePtr body = line(document, 3);
    // Without a second argument the house goes along with its header: the body leaves the document
    // too but stays in the house.
    document.take_line(header);
    document.settle();
    QCOMPARE(outline(document), "1(2(3)) 4(5)");
    QVERIFY(house->list0().first()->list0().contains(body));
    QCOMPARE(rectcategory(*header), QList<int>({1, 0, 0, 0, 0, 0}));

    document.insert_line(5, header);
    document.settle();
    QCOMPARE(outline(document), "1(2(3)) 4(5 6(7))");
    QVERIFY(header->house() == house && line(document, 7) == body);

    // With Stay only the header goes. Its body keeps its place and becomes a plain line of class
    // B.
    document.take_line(header, CanvasDocument::HouseLines::Stay);
    document.settle();
    QCOMPARE(outline(document), "1(2(3)) 4(5 6)");
    QCOMPARE(fault_of(document), "");
  }

  void typing_keeps_the_houses_until_the_line_is_left() {
    CanvasDocument document("def f():\n    a\n    b\n");
    const LinePtr typed = line(document, 2);
    for (const char* text : {"  d", "  def g():"}) {
      document.set_text(typed, text);
      // With Keep the text is brought up to date but no house opens or closes, and the blanks just
      // typed stay part of the line's text. The plain settle() below moves them to the indent, 4 +
      // 2 = 6, and opens the house of g with a placeholder.
      document.settle(CanvasDocument::Houses::Keep);
      QCOMPARE(typed->text_find(), QString(text));
    }
    QCOMPARE(outline(document), "1(2 3)");
    QCOMPARE(document.text(), "def f():\n      def g():\n    b\n");
    document.settle();
    QCOMPARE(outline(document), "1(2(_) 3)");
    QCOMPARE(typed->text_find(), u"def g():");
    QCOMPARE(typed->indent(), 6);
  }

  void a_placeholder_becomes_a_line_when_something_is_typed() {
    CanvasDocument document("class C:\n\tdef f():\n");
    const LinePtr placeholder = line(document, 2)->house()->list0().first()->list0().first();
    QCOMPARE(placeholder->indent(), 8);
    document.set_text(placeholder, "pass");
    // The placeholder itself becomes the line and is reported as added, so a pointer to it stays
    // good. Its indent of 8 is written as two tabs, since the header above has one.
    QVERIFY(document.settle().added == QList{placeholder});
    QCOMPARE(document.text(), "class C:\n\tdef f():\n\t\tpass\n");
    document.take_line(placeholder);
    document.settle();
    QCOMPARE(outline(document), "1(2(_))");
  }

  void settling_tells_what_changed() {
    CanvasDocument document(two_classes);
    QVERIFY(document.settle().is_empty());

    const LinePtr header = line(document, 6);
    document.set_text(header, "B = 1");
    DocumentChange change = document.settle();
    QVERIFY(change.changed == QList{header} && change.added.isEmpty() && change.removed.isEmpty());
    QCOMPARE(change.closed.size(), 1);

    const LinePtr moving = line(document, 5);
    const LinePtr gone = line(document, 3);
    const LinePtr passing = std::make_shared<CodeLine>("x");
    document.take_line(moving);
    document.insert_line(0, moving);
    document.take_line(gone);
    document.insert_line(0, passing);
    document.take_line(passing);
    change = document.settle();
    // What is reported is the sum since the last settle(). A line that was taken and put back
    // elsewhere is both removed and added, while one that came and went in between is in neither
    // list.
    QVERIFY(change.added == QList{moving});
    QVERIFY(change.removed == QList({moving, gone}));
    QCOMPARE(fault_of(document), "");
  }

  void new_white_space_is_like_that_above() {
    CanvasDocument document("if a:\n\tb\nif c:\n    d\ne\n");
    document.set_indent(line(document, 3), 4);
    document.set_indent(line(document, 5), 8);
    document.set_indent(line(document, 2), 8);
    document.settle();
    QCOMPARE(document.text(), "if a:\n\t\tb\n\tif c:\n    d\n        e\n");

    voice_dedent(document, {line(document, 3), line(document, 4)});
    voice_dedent(document, {line(document, 4)});
    document.settle();
    QCOMPARE(document.text(), "if a:\n\t\tb\nif c:\nd\n        e\n");

    CanvasDocument classes(two_classes);
    voice_indent(classes, {line(classes, 1), line(classes, 2)});
    classes.settle();
    QVERIFY(classes.text().startsWith("    class A:\n        def f(self):\n            pass\n"));
    QCOMPARE(remove_gongyou_space_before_lines("    a\n\n      b\n"), "a\n\n  b\n");
  }

  void new_lines_go_behind_the_whole_house() {
    CanvasDocument document(two_classes);
    const auto create = [&](const LinePtr& after, int left_indent) {
      const auto column = std::static_pointer_cast<LineColumn>(after->upitem());
      // left_indent is counted from the column: with 0, the "    a" of the new text comes to stand
      // at 8 inside class A. The column has to be the one that holds the line to insert after.
      document.create_item_lines_in_column("def n():\r\n    a\n\n", column, after, left_indent);
      document.settle();
    };
    create(line(document, 2), 0);
    QCOMPARE(outline(document), "1(2(3) 4(5) 6 7(8)) 9(10)");
    QCOMPARE(line(document, 5)->source(), "        a");
    create(line(document, 1), 0);
    QCOMPARE(outline(document), "1(2(3) 4(5) 6 7(8)) 9(10) 11 12(13)");

    CanvasDocument continued("def f(a,\n      b):\n    c\n");
    const ColumnPtr column = line(continued, 1)->house()->list0().first();
    // Null means the top of the column, but "b):" still belongs to the header, so the new line
    // goes below it.
    continued.create_item_lines_in_column("d", column, nullptr);
    continued.settle();
    QCOMPARE(continued.text(), "def f(a,\n      b):\n    d\n    c\n");
  }

  void line_ends_never_join_lines() {
    CanvasDocument document("a\rb\nc");
    document.set_text(line(document, 2), "");
    document.settle();
    QCOMPARE(document.text(), "a\r\r\nc");
    document.insert_line(3, std::make_shared<CodeLine>("d"));
    document.settle();
    QCOMPARE(document.text(), "a\r\r\nc\rd");
    document.set_text(line(document, 4), "");
    document.settle();
    QCOMPARE(fault_of(document), "");
    document.set_text(line(document, 1), "one\nline");
    document.settle();
    QCOMPARE(line(document, 1)->text_find(), u"one line");
  }

  void addresses_lead_to_their_boxes() {
    const CanvasDocument document(two_classes);
    const LinePtr body = line(document, 5);
    // Four numbers lead to a house, a -1 behind them to its name line, and six to a line. An
    // address that leads nowhere, such as one with the house number 5, gives null.
    QCOMPARE(rectcategory(*body), QList<int>({1, 1, 1, 0, 0, 0}));
    QVERIFY(document.get_item_by_rectcategory({1, 1, 1, 0, 0, 0}) == body);
    QVERIFY(document.get_item_by_rectcategory({1, 1, 1, 0, -1}) ==
            get_another_name_line(*line(document, 4)));
    QVERIFY(document.get_item_by_rectcategory({0, 0, 0, 0}) == document.structure_house());
    QVERIFY(!document.get_item_by_rectcategory({1, 1, 5, 0, 0}));
    QCOMPARE(body->linetype(), -1);
    QCOMPARE(line(document, 4)->linetype(), 0);
  }

  void columns_and_places_chosen_by_hand_stay() {
    CanvasDocument document(two_classes + "def f():\n    a\n    b\n    c\n");
    // Only what was chosen by hand is written out, so a document fresh from its text gives no
    // structure lines.
    QCOMPARE(structure_output(document, "a.py"), QStringList());
    document.begin_column(line(document, 4));
    document.begin_column(line(document, 10));
    line(document, 10)->upitem();
    const HousePtr second = line(document, 4)->house();
    document.place_by_hand({{{2, 0, 0, 1}, second}});                         // beside class B
    document.place_by_hand({{{1, 0, 0, 0, 3}, line(document, 8)->house()}});  // in a row above
    const QString columns = "1(2(3) | 4(5)) 6(7) 8(9 | 10 11)";
    QCOMPARE(outline(document), columns);

    // An edit changes neither, nor does a header that is none for a while.
    document.set_text(line(document, 8), "de f():");
    document.settle();
    document.set_text(line(document, 8), "def f():");
    document.insert_line(0, std::make_shared<CodeLine>("import os"));
    document.settle();
    QCOMPARE(outline(document), "1 2(3(4) | 5(6)) 7(8) 9(10 | 11 12)");
    QCOMPARE(rectcategory(*second), QList<int>({3, 0, 0, 1}));

    const QStringList structure = structure_output(document, "a.py");
    // The text alone knows nothing of columns and places. A fresh document with the same text must
    // get them all from the structure lines.
    CanvasDocument loaded(document.text());
    apply_structure(loaded, structure);
    QCOMPARE(outline(loaded), outline(document));
    QCOMPARE(structure_output(loaded, "a.py"), structure);
    QCOMPARE(rectcategory(*line(loaded, 5)->house()), rectcategory(*second));
    // Empty, unknown or incomplete lines and numbers far out of range must not break the document.
    // Afterwards the house of f still has to be in some column.
    apply_structure(loaded, {"", "x", "\tplace\t1\t1\t1\t1\t1", "A\tplace\t99\t-7\t0\t0\t0",
                             "A.g\tshift\t9\tinf", "A\tcolumns\tx\t99"});
    QVERIFY(line(loaded, 2)->house()->upitem());
  }

  void columns_come_back_with_a_header_that_was_taken_alone() {
    CanvasDocument document("def f():\n    a\n    b\n");
    const LinePtr header = line(document, 1);
    document.begin_column(line(document, 3));
    document.take_line(header, CanvasDocument::HouseLines::Stay);
    document.settle();
    QCOMPARE(outline(document), "1 2");
    document.insert_line(0, header);
    document.settle();
    QCOMPARE(outline(document), "1(2 | 3)");
  }

  void a_house_is_never_without_a_line() {
    CanvasDocument document("def f():\n    a\n");
    const LinePtr body = line(document, 2);
    document.take_line(body);
    // Even with Keep, a house that has lost its last line gets a placeholder, which goes again
    // when a line comes in.
    document.settle(CanvasDocument::Houses::Keep);
    QCOMPARE(outline(document), "1(_)");
    document.insert_line(1, body);
    document.settle(CanvasDocument::Houses::Keep);
    QCOMPARE(outline(document), "1(2)");
  }

  void lines_of_the_old_text_are_in_no_file() {
    CanvasDocument document("a\nb\n");
    const LinePtr line = document.get_item_line_by_lineno_in_pyfile(2);
    document.create_canvas_scene_content_from_py("c\n");
    // The pointer keeps the old line alive, so it can still be asked. It answers -1, as places in
    // the document start at 0.
    QCOMPARE(line->place(), -1);
  }

  void what_has_left_the_file_takes_no_lines() {
    CanvasDocument document(two_classes);
    const LinePtr header = line(document, 1);
    const ColumnPtr column = header->house()->list0().first();
    const LinePtr elsewhere = line(document, 7);
    // A changed header that goes before anyone is told is only gone.
    document.set_text(header, "class C:");
    document.take_line(header);
    QVERIFY(document.settle().changed.isEmpty());
    // The column is still held here, but its house left with the header. Both ways of inserting
    // must refuse, and the settle() after them must have nothing to tell.
    QVERIFY(document.create_item_lines_in_column("x", column, nullptr).isEmpty());
    QVERIFY(!document.insert_line(column, 0, std::make_shared<CodeLine>("x")));
    QVERIFY(document.settle().is_empty());

    const ColumnPtr outermost = document.structure_house()->list0().first();
    // The line to insert after is in the house of class B, not in the column given, so nothing is
    // inserted.
    QVERIFY(document.create_item_lines_in_column("x", outermost, elsewhere).isEmpty());
    // A place beyond the end counts as the end, in a column as well as in the whole document.
    QVERIFY(document.insert_line(outermost, 99, std::make_shared<CodeLine>("last")));
    QVERIFY(document.insert_line(99, std::make_shared<CodeLine>("very last")));
    document.settle();
    QCOMPARE(document.text(), "class B:\n    x = 1\nlast\nvery last\n");
    // No text changes here, but a place chosen by hand is a change that settle() reports too.
    document.place_by_hand({{{1, 0, 0, 0, 3}, line(document, 1)->house()}});
    QVERIFY(!document.settle().is_empty());
  }
};

const AddTest<CanvasDocumentTest> add("canvas_document_test");
#include "canvas_document_test.moc"
