#include "canvas/canvas_layout.h"

#include <QRandomGenerator>

#include "base/files.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/structure_lines.h"
#include "canvas/drawing/code_metrics.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// The address of the first box that is not where it should be, and both places.
QString difference(const Box& box, const Box& expected) {
  const auto place = [](const Box& any) {
    QString text;
    for (const double edge : {any.left(), any.top(), any.w, any.h})
      text += ' ' + QString::number(edge, 'g', QLocale::FloatingPointShortest);
    return text;
  };
  if (place(box) != place(expected)) return place(box) + " instead of" + place(expected);
  for (int i = dynamic_cast<const House*>(&box) ? -1 : 0; const BoxPtr member = box.member_at(i);
       ++i) {
    const QString fault = difference(*member, *expected.member_at(i));
    if (!fault.isEmpty()) return QString::number(i) + ' ' + fault;
  }
  return {};
}

// What loading and arranging the same text gives.
QString difference_from_new_layout(const CanvasDocument& document) {
  CanvasDocument loaded(document.text());
  apply_structure(loaded, structure_output(document, "path"));
  loaded.settle();
  CanvasLayout(loaded).arr_whole_grid_only();
  return difference(*document.canvas_whole_grid(), *loaded.canvas_whole_grid());
}

class RandomChanges {
 public:
  RandomChanges(CanvasDocument& document, CanvasLayout& layout, quint32 seed)
      : document_(document), layout_(layout), random_(seed) {}

  void change() {
    const QList<LinePtr>& lines = document_.item_line_list_as_codelineno();
    const int at = below(lines.size());
    const LinePtr line = lines.value(at);
    const int what = line ? below(9) : 0;
    if (what == 0) document_.insert_line(at, std::make_shared<CodeLine>(any_source()));
    if (what == 1) document_.set_text(line, any_source().trimmed());
    if (what == 2) document_.set_indent(line, 4 * below(4));
    if (what == 3) document_.take_line(line, CanvasDocument::HouseLines::Stay);
    if (what == 4) move(line);
    if (what == 5) layout_.recreate_column_group_from_line(line);
    if (what == 6) layout_.combine_column_by_pressmouse(column_of(*line));
    if (what == 7) layout_.move_columns({column_of(*line)}, below(9) * 10.4 - 40);
    if (what == 8) type_in(line);
    // As after each key, before the line is left.
    if (below(2)) layout_.follow(document_.settle(CanvasDocument::Houses::Keep));
    layout_.follow(document_.settle());
  }

 private:
  int below(int limit) { return int(random_.bounded(qMax(limit, 1))); }
  static ColumnPtr column_of(const CodeLine& line) {
    return std::static_pointer_cast<LineColumn>(line.upitem());
  }

  QString any_source() {
    static const QStringList texts = {"def f(x):", "class Long_name_of_a_class_without_much_in_it:",
                                      "\"\"\"",    "x = 1",
                                      "",          "# 中文 and some more",
                                      "foo(",      "def h(a,",
                                      "b):",       "return 'a' + 'long text' * 20"};
    return QString(4 * below(4), ' ') + texts[below(texts.size())];
  }

  // The column gets room for more letters, until the line is left.
  void type_in(const LinePtr& line) {
    for (int i = 0; i < 3; ++i) {
      document_.set_text(line, QString(below(100), 'x'));
      layout_.follow_typing(document_.settle(CanvasDocument::Houses::Keep).changed);
    }
    document_.changed_add_item(line);
  }

  void move(const LinePtr& line) {
    document_.take_line(line);
    layout_.follow(document_.settle());
    document_.insert_line(below(document_.item_line_list_as_codelineno().size()), line);
  }

  CanvasDocument& document_;
  CanvasLayout& layout_;
  QRandomGenerator random_;
};

}  // namespace

class CanvasLayoutTest : public QObject {
  Q_OBJECT
 private slots:
  void changes_end_in_the_layout_of_a_new_file() {
    for (quint32 seed = 0; seed < 60; ++seed) {
      CanvasDocument document("def f():\n    a = 1\nclass C:\n    def g():\n        b\n    c\n");
      CanvasLayout layout(document);
      layout.arr_whole_grid_only();
      RandomChanges changes(document, layout, seed);
      for (int i = 0; i < 80; ++i) {
        changes.change();
        const QString fault = difference_from_new_layout(document);
        if (!fault.isEmpty())
          QFAIL(qPrintable(QString("seed %1, change %2: %3\n").arg(seed).arg(i).arg(fault) +
                           document.text()));
      }
    }
  }

  void houses_keep_their_distances() {
    CanvasDocument document(
        "import a_module_with_a_name\n"
        "def f():\n    pass\n    def inner():\n        pass\n"
        "def a_name_that_is_longer_than_all_in_the_house():\n    pass\n");
    document.set_name("file.py");
    CanvasLayout(document).arr_whole_grid_only();
    const double line_height = CodeMetrics::of().line_height();
    const HousePtr file = document.structure_house();
    const QList<HousePtr> houses = document.get_all_flow_house_from_canvas_scene();
    const QRectF sheet = sheet_of(*file);
    QCOMPARE(sheet.topLeft(), QPointF(20, 42));
    QCOMPARE(sheet.height(), 4 * line_height + 8);  // with the name
    const CodeLine& longest = *document.get_item_line_by_lineno_in_pyfile(6);
    QCOMPARE(longest.left(), sheet.left() + 48);
    QVERIFY(std::abs(sheet.right() - longest.right() - 36) <= 0.1);

    const QRectF outer = sheet_of(*houses[0]);
    QCOMPARE(outer.topLeft(), QPointF(20, sheet.bottom() + 26));
    QCOMPARE(sheet_of(*houses[1]).topLeft(), QPointF(std::ceil(outer.right()) + 26, outer.top()));
    const CodeLine& name = *houses[2]->name_line();
    QCOMPARE(name.left(), 20. + 14);
    QCOMPARE(name.bottom(), houses[2]->top());
    QVERIFY(std::abs(sheet_of(*houses[2]).right() - name.right() - 36) <= 0.1);
  }

  void finds_every_line_of_a_long_file() {
    CanvasDocument document(*read_text(python_library() + "/typing.py"));
    CanvasLayout layout(document);
    layout.arr_whole_grid_only();
    const CanvasGrid& grid = *document.canvas_whole_grid();
    for (const LinePtr& line : document.get_all_item_lines_from_canvas_scene(true)) {
      QCOMPARE(line->top(), std::floor(line->top()));
      QCOMPARE(line_at(grid, {line->left() + 1, line->top() + text_drop}), line);
      QVERIFY(layout.bounds().contains(row_of(*line)));
    }
    for (const HousePtr& house : document.get_all_flow_house_from_canvas_scene())
      QCOMPARE(houses_in(grid, sheet_of(*house)), QList<House*>{house.get()});  // none overlaps it
  }

  void columns_follow_the_structure_lines_or_the_height() {
    CanvasDocument document(
        "class C:\n    a = 1\n    b = 2\n    @x\n    def f():\n        pass\n    @y\n    def g():\n"
        "        pass\n    c = 3\n");
    CanvasLayout layout(document);
    layout.arr_whole_grid_only();
    const HousePtr house = document.get_item_line_by_lineno_in_pyfile(1)->house();
    const auto first_lines = [&house] {
      QStringList texts;
      for (const ColumnPtr& column : house->list0())
        texts += column->list0().first()->text_find().toString();
      return texts;
    };
    const double line_height = CodeMetrics::of().line_height();
    layout.show_as_multiple_column_groups(house, 3 * line_height, {});
    QCOMPARE(first_lines(), QStringList({"a = 1", "@y"}));
    layout.show_as_multiple_column_groups(house, 100 * line_height, {"path", "C\tcolumns\t1\t6"});
    QCOMPARE(first_lines(), QStringList({"a = 1", "b = 2", "c = 3"}));
    QCOMPARE(house->list0()[1]->left(), std::ceil(house->list0()[0]->right()) + 48);
    layout.show_as_single_column_group(house);
    QCOMPARE(first_lines(), QStringList("a = 1"));
    document.settle();
    QCOMPARE(difference_from_new_layout(document), QString());
  }

  void moved_columns_stay_below_the_name() {
    CanvasDocument document("def f():\n    a\n    b\ndef g():\n    c\n");
    CanvasLayout layout(document);
    layout.arr_whole_grid_only();
    const HousePtr house = document.get_item_line_by_lineno_in_pyfile(1)->house();
    const CodeLine& next_name =
        *document.get_item_line_by_lineno_in_pyfile(4)->house()->name_line();
    const double next_y = next_name.top();
    layout.recreate_column_group_from_line(document.get_item_line_by_lineno_in_pyfile(3));
    const double line_height = CodeMetrics::of().line_height();
    const auto tops = [&house] {
      return std::pair(house->list0()[0]->top() - house->top(),
                       house->list0()[1]->top() - house->top());
    };
    const struct {
      QList<ColumnPtr> columns;
      double dy;
      std::pair<double, double> tops;
    } moves[] = {{{house->list0()[1]}, 30, {0, 30}},
                 {{house->list0()[1]}, -50, {20, 0}},
                 {house->list0(), 25, {25, 5}}};
    for (const auto& move : moves) {
      layout.move_columns(move.columns, move.dy);
      QCOMPARE(tops(), move.tops);
      QCOMPARE(house->name_line()->bottom(), house->top());
      QCOMPARE(next_name.top() - next_y, std::max(move.tops.first, move.tops.second) - line_height);
    }
    layout.update_item_lineY(house);
    QCOMPARE(tops(), std::pair(0., 0.));
  }
};

const AddTest<CanvasLayoutTest> add("canvas_layout_test");
#include "canvas_layout_test.moc"
