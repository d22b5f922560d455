#include "canvas/document/line_edit.h"

#include "canvas/document/canvas_tree.h"
#include "random_edits.h"
#include "test_registry.h"

namespace {

// Of each house its place on the grid, and its columns with their lines and how far they were
// moved. A "*" stands before what the user has placed.
QString arrangement(const CanvasDocument& document) {
  QList<HousePtr> houses = document.get_all_flow_house_from_canvas_scene();
  houses.prepend(document.structure_house());
  QStringList texts;
  for (const HousePtr& house : std::as_const(houses)) {
    QString text = house->placed_by_hand() ? "*" : "";
    for (const int index : rectcategory(*house)) text += QString::number(index);
    for (const ColumnPtr& column : house->list0()) {
      text += " |";
      for (const LinePtr& line : column->list0()) text += QString(" %1").arg(line->text_find());
      if (column->shift() != 0) text += QString(" (%1)").arg(column->shift());
    }
    texts += text;
  }
  return texts.join('\n');
}

void arrange_at_random(CanvasDocument& document, QRandomGenerator& random) {
  const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
  if (lines.isEmpty()) return;
  const LinePtr line = lines[random.bounded(int(lines.size()))];
  const auto below = [&random](int limit) { return int(random.bounded(limit)); };
  if (below(2)) document.begin_column(line);
  if (below(3) == 0)
    document.shift_column(std::static_pointer_cast<LineColumn>(line->upitem()), below(90));
  const HousePtr house = get_uphouse(*line);
  if (below(3) == 0 && house != document.structure_house())
    document.place_by_hand({{{below(4), below(3), below(3), below(2)}, house}});
  document.settle();
  document.take_edit();
}

}  // namespace

class LineEditTest : public QObject {
  Q_OBJECT

 private slots:
  void houses_come_back_as_they_were_arranged() {
    const QString text =
        "import a\nx = 1\n\ndef f():\n    b\n    c\n    def g():\n        d\n        e\n    h\n"
        "class C:\n    i\n    def j():\n        k\n        l\n    def m():\n        n\n    o\n"
        "y = 2\n"
        "def p():\n    q\n";
    for (quint32 seed = 0; seed < 200; ++seed) {
      CanvasDocument document(text);
      QRandomGenerator random(seed);
      RandomEdits edits(document, seed);
      for (int round = 0; round < 10; ++round) {
        arrange_at_random(document, random);
        QStringList expected = {arrangement(document)};
        for (int i = 0; i < 3; ++i) {
          edits.edit();
          expected += arrangement(document);
        }
        for (const int i : {2, 1, 0}) {
          edits.undo();
          QCOMPARE(arrangement(document), expected[i]);
        }
        for (const int i : {1, 2, 3}) {
          edits.redo();
          QCOMPARE(arrangement(document), expected[i]);
        }
      }
    }
  }

  void what_was_arranged_since_stays() {
    CanvasDocument document("a\nb\nc\nd\ne\n");
    const auto line = [&document](int number) {
      return document.get_item_line_by_lineno_in_pyfile(number);
    };
    document.begin_column(line(2));
    document.begin_column(line(3));
    document.settle();
    document.take_edit();
    document.take_line(line(2));
    document.settle();
    const LineEdit edit = document.take_edit();
    QCOMPARE(arrangement(document), "0000 | a | c d e");

    document.begin_column(line(4));
    restore(document, edit.before);
    QCOMPARE(arrangement(document), "0000 | a | b | c d | e");
    restore(document, edit.after);
    QCOMPARE(arrangement(document), "0000 | a | c d | e");
  }

  // Nobody who takes back what he has typed means the columns that he had moved before.
  void arranging_is_no_part_of_the_next_edit() {
    CanvasDocument document("a\nb\nc\n");
    const auto line = [&document](int number) {
      return document.get_item_line_by_lineno_in_pyfile(number);
    };
    document.begin_column(line(2));
    document.shift_column(std::static_pointer_cast<LineColumn>(line(2)->upitem()), 30);
    document.settle();
    document.set_text(line(3), "d");
    document.settle();
    const LineEdit edit = document.take_edit();
    for (const auto& [state, expected] : {std::pair(edit.before, "0000 | a | b c (30)"),
                                          std::pair(edit.after, "0000 | a | b d (30)")}) {
      restore(document, state);
      QCOMPARE(arrangement(document), expected);
    }
  }

  void a_line_that_came_back_with_another_text_gets_its_old_one() {
    CanvasDocument document("a\nb\n");
    const LinePtr line = document.get_item_line_by_lineno_in_pyfile(1);
    document.take_line(line);
    document.settle();
    const LineEdit first = document.take_edit();
    document.set_text(line, "c");
    document.insert_line(1, line);
    document.settle();
    const LineEdit second = document.take_edit();
    restore(document, second.before);
    restore(document, first.before);
    QCOMPARE(document.text(), "a\nb\n");
    restore(document, first.after);
    restore(document, second.after);
    QCOMPARE(document.text(), "b\nc\n");
  }
};

const AddTest<LineEditTest> add("line_edit_test");
#include "line_edit_test.moc"
