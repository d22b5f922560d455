#include "canvas/items/line_reflow.h"

#include "canvas/items/line_items.h"
#include "canvas/items/test_items.h"
#include "test_registry.h"

namespace {

constexpr auto Code = CanvasItem::Code;
constexpr auto Picture = CanvasItem::Picture;

struct Item {
  CanvasItem::Type type;
  QRectF place;
};

LinePtr line_with(const QList<Item>& items, double x = 0, double y = 0) {
  const auto line = std::make_shared<CodeLine>(QString());
  line->moveBy(x, y);
  for (const Item& item : items)
    record_of(*line).items.emplace_back(new BoxItem(item.type, item.place));
  return line;
}

QList<QPointF> places(const CodeLine& line) {
  QList<QPointF> places;
  for (const CanvasItemPtr& item : find_record(line)->items) places += item->graphics().pos();
  return places;
}

}  // namespace

class LineReflowTest : public QObject {
  Q_OBJECT
 private slots:
  void items_follow_one_another_data() {
    QTest::addColumn<QList<Item>>("items");
    QTest::addColumn<QPointF>("line");
    QTest::addColumn<double>("gap");
    QTest::addColumn<QList<QPointF>>("placed");
    QTest::addColumn<double>("top");
    QTest::newRow("code and a picture")
        << QList<Item>{{Code, {96, 50, 60, 20}},
                       {Picture, {150, 50, 30, 20}},
                       {Code, {200, 50, 20, 20}}}
        << QPointF(100, 50) << 10.0 << QList<QPointF>{{96, 50}, {170, 50}, {206, 50}} << 50.0;
    QTest::newRow("one item") << QList<Item>{{Code, {90, 0, 60, 20}}} << QPointF(100, 0) << 0.0
                              << QList<QPointF>{{96, 0}} << 0.0;
    QTest::newRow("edges are whole pixels")
        << QList<Item>{{Picture, {10.7, 0, 20, 9}}, {Picture, {0, 0, 5, 9}}} << QPointF(10.7, 0)
        << 2.0 << QList<QPointF>{{10.7, 0}, {32, 0}} << 0.0;
    QTest::newRow("an item above the line moves all down")
        << QList<Item>{{Picture, {0, 50, 9, 9}}, {Picture, {9, 41.5, 9, 9}}} << QPointF(0, 50)
        << 0.0 << QList<QPointF>{{0, 58}, {9, 49.5}} << 42.0;
    QTest::newRow("items below the line stay")
        << QList<Item>{{Picture, {0, 42.5, 9, 9}}} << QPointF(0, 10) << 0.0
        << QList<QPointF>{{0, 42.5}} << 42.0;
  }

  void items_follow_one_another() {
    QFETCH(QList<Item>, items);
    QFETCH(QPointF, line);
    QFETCH(double, gap);
    QFETCH(double, top);
    const LinePtr code_line = line_with(items, line.x(), line.y());
    code_line->xdis = gap;
    QCOMPARE(reflow_line_items(code_line), (std::array{0, int(line.y() != top), 1, 1}));
    QTEST(places(*code_line), "placed");
    QCOMPARE(code_line->top(), top);
  }

  void a_row_ends_behind_its_limit() {
    const std::pair<double, QList<QPointF>> cases[] = {{600, {{0, 0}, {600, 0}, {600, 20}}},
                                                       {500, {{0, 0}, {500, 0}, {1000, 0}}}};
    for (const auto& [width, placed] : cases) {
      const LinePtr line = line_with(QList<Item>(3, {Picture, {0, 0, width, 20}}));
      place_line_items_in_rows(*line);
      QCOMPARE(places(*line), placed);
    }
  }

  void a_line_is_as_wide_as_its_last_item_and_as_high_as_its_highest() {
    const LinePtr line =
        line_with({{Picture, {100, 50, 300, 30}}, {Code, {126, 52, 100, 20}}}, 100, 50);
    QVERIFY(fit_item_row_box(*line));
    QCOMPARE(QSizeF(line->w, line->h), QSizeF(130, 30));
  }

  void a_line_without_items_stays_as_it_is() {
    const LinePtr line = line_with({}, 5, 6);
    for (const LinePtr& empty : {line, LinePtr()})
      QCOMPARE(reflow_line_items(empty), (std::array{-1, -1, -1, -1}));
    place_line_items_in_rows(*line);
    QVERIFY(!fit_item_row_box(*line));
    QCOMPARE(QRectF(line->left(), line->top(), line->w, line->h), QRectF(5, 6, 0, 0));
  }
};

const AddTest<LineReflowTest> add("line_reflow_test");
#include "line_reflow_test.moc"
