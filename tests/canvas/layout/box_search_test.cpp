#include "canvas/layout/box_search.h"

#include "canvas/document/canvas_document.h"
#include "canvas/layout/layout_fits.h"
#include "test_registry.h"

namespace {

// f and g stand beside each other, and the lower half of C in a second column that was moved down.
class SomeHouses {
 public:
  SomeHouses() {
    document.place_by_hand({{{1, 1, 0, 1, 0}, line("def g():")->house()}});
    document.begin_column(line("c = 3"));
    document.settle();
    for (int row = 0; row < 3; ++row) place_row(*grid().list0()[row], row * 1000);
    fit(*document.canvas_whole_grid());
  }

  const CanvasGrid& grid() const { return *document.canvas_whole_grid(); }
  LinePtr line(const QString& text) const {
    for (const LinePtr& any : document.item_line_list_as_codelineno()) {
      if (any->text_find() == text) return any;
    }
    return nullptr;
  }

  CanvasDocument document{
      "import a\nclass C:\n  a = 1\n  b = 2\n  def f():\n    f1\n    f2\n    f3\n"
      "  def g():\n    g1\n  c = 3\n  d = 4\ndef h():\n  h1\n"};

 private:
  template <typename Group>
  static void fit(Group& group) {
    const Extents all = extents_of(group);
    group.w = all.right;
    group.h = all.bottom;
  }

  static void place_row(GridRow& row, double y) {
    for (int index = 0; index < row.list0().size(); ++index) {
      GridCell& cell = *row.list0()[index];
      HouseStrip& strip = *cell.list0().first();
      for (int house = 0; house < strip.list0().size(); ++house)
        place_house(*strip.list0()[house], 300 * house);
      fit(strip);
      fit(cell);
      cell.x = 1000 * index;
    }
    fit(row);
    row.y = y;
  }

  // Lines are 20 high and 50 wide, as are names.
  static void place_house(House& house, double x) {
    const double outside = house.indent() < 0 ? 48 : 0;
    house.name_line()->moveBy(-outside, 0);
    house.name_line()->w = 50;
    house.name_line()->h = 20;
    for (int i = 0; i < house.list0().size(); ++i) {
      LineColumn& column = *house.list0()[i];
      column.x = 48 - outside + 98 * i;
      column.y = 30 * i;
      for (const LinePtr& line : column.list0()) {
        line->moveBy(0, column.h);
        line->w = column.w = 50;
        line->h = 20;
        column.h += 20;
      }
    }
    fit(house);
    house.w += 36;
    house.h += 8;
    house.x = x + outside;
    house.y = 20;
  }
};

}  // namespace

class BoxSearchTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_line_at_a_point() {
    const SomeHouses houses;
    const struct {
      QPointF point;     // by the boxes, which stand higher than what is seen
      const char* text;  // none on the desk and below the lines
    } cases[] = {
        {{50, 21}, "import a"},
        {{3, 21}, "import a"},    // on its number
        {{130, 21}, "import a"},  // behind it
        {{136, 21}, nullptr},
        {{1, 1021}, "a = 1"},
        {{97, 1041}, "b = 2"},
        {{108, 1041}, "b = 2"},  // the number of the next column is further away
        {{112, 1051}, "c = 3"},
        {{230, 1075}, "d = 4"},
        {{150, 1045}, nullptr},  // above the column that was moved down
        {{60, 1075}, "def f():"},
        {{60, 1105}, nullptr},
        {{5, 1019}, "class C:"},  // the name
        {{5, 999}, nullptr},
        {{1050, 1070}, "f3"},
        {{1140, 1010}, nullptr},  // between two houses
        {{1350, 1010}, "def g():"},
        {{1350, 1030}, "g1"},
        {{1350, 1070}, nullptr},  // below the lower of two neighbours
        {{60, 2030}, "h1"},
        {{60, 1500}, nullptr},
        {{60, 9999}, nullptr},
    };
    for (const auto& [point, text] : cases) {
      const LinePtr line = line_at(houses.grid(), point + QPointF(0, text_drop));
      QCOMPARE(line ? line->text_find().toString() : QString(), QString(text));
    }
    const LinePtr name = line_at(houses.grid(), {5, 1019 + text_drop});
    QCOMPARE(name, houses.line("class C:")->house()->name_line());
  }

  void finds_what_a_rectangle_shows() {
    const SomeHouses houses;
    QList<LinePtr> lines = houses.document.get_all_item_lines_from_canvas_scene(true);
    lines += houses.document.structure_house()->name_line();
    int found = 0;
    for (double x = -54.5; x < 1500; x += 7) {
      for (double y = -4.5; y < 2100; y += 7) {
        const QRectF rect(x, y, 5, 5);
        const QList<CodeLine*> in_rect = lines_in(houses.grid(), rect);
        const QList<House*> houses_in_rect = houses_in(houses.grid(), rect);
        for (const LinePtr& line : lines) {
          QCOMPARE(in_rect.contains(line.get()), row_of(*line).intersects(rect));
          if (line->kind() != CodeLine::Kind::Name) continue;
          House* house = line->house().get();
          QCOMPARE(houses_in_rect.contains(house), sheet_of(*house).intersects(rect));
        }
        found += in_rect.size();
      }
    }
    QVERIFY(found > 0);
  }
};

const AddTest<BoxSearchTest> add("box_search_test");
#include "box_search_test.moc"
