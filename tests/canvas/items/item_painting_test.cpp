#include "canvas/items/item_painting.h"

#include "canvas/items/test_items.h"
#include "test_registry.h"

namespace {

// Where something was painted.
QRect painted(const std::function<void(QPainter&)>& paint) {
  QImage image(400, 150, QImage::Format_RGB32);
  image.fill(Qt::white);
  QPainter painter(&image);
  paint(painter);
  painter.end();
  QRect place;
  for (int y = 0; y < image.height(); ++y)
    for (int x = 0; x < image.width(); ++x)
      if (image.pixelColor(x, y) != Qt::white) place |= QRect(x, y, 1, 1);
  return place;
}

// The pixels of its outline.
QRect frame(const QRect& rect) { return rect.adjusted(0, 0, 1, 1); }

}  // namespace

class ItemPaintingTest : public QObject {
  Q_OBJECT
 private slots:
  void outlines_lie_around_what_they_are_for() {
    const BoxItem code(CanvasItem::Code, {8.5, 40, 80, 20});
    const BoxItem picture(CanvasItem::Picture, {30, 40, 64, 48});
    const auto item_outline = [](const CanvasItem& item) {
      return painted([&](QPainter& painter) { draw_item_outline(item, painter); });
    };
    QCOMPARE(item_outline(code), frame({12, 44, 80, 16}));
    QCOMPARE(item_outline(picture), frame({30, 43, 64, 45}));
    const QRectF line(10, 20, 100, 30);
    for (const int n : {-10, -2, -1, 1, 2}) {
      const QRect outline =
          painted([&](QPainter& painter) { draw_item_outline(line, painter, n); });
      QCOMPARE(outline, frame(qAbs(n) == 1 ? QRect(12, 22, 96, 26) : line.toRect()));
    }
    DashedRectItem dashed(10.7, 3.2, 50.9, 20.5);
    QCOMPARE(dashed.boundingRect(), QRectF(10, 3, 50, 20));
    QCOMPARE(painted([&](QPainter& painter) { dashed.paint(&painter, nullptr, nullptr); }),
             frame({10, 3, 50, 20}));
  }

  void a_marker_is_a_dot_and_a_stroke() {
    const std::pair<QRectF, QRect> dots[] = {{{100, 50, 200, 30}, {80, 55, 20, 20}},
                                             {{100, 50, 200, 20}, {86, 55, 13, 13}}};
    for (const auto& [line, dot] : dots) {
      QCOMPARE(painted([&line = line](QPainter& painter) {
                 painter.setPen(Qt::NoPen);
                 painter.setBrush(Qt::green);
                 draw_item_marker(painter, line);
                 QCOMPARE(painter.brush().color(), QColor(Qt::green));
               }),
               dot);
    }
    const QRect all = painted([](QPainter& painter) {
      draw_item_marker(painter, {100, 50, 200, 30}, Qt::blue);
    });
    QVERIFY(qAbs(all.right() - 300) <= 1 && qAbs(all.bottom() - 80) <= 1);
  }

  void a_side_bar_is_as_high_as_the_item() {
    const BoxItem item(CanvasItem::Picture, {30.9, 40.2, 64, 48});
    QCOMPARE(painted([&](QPainter& painter) { draw_item_side_bar(item, painter); }),
             QRect(30, 40, 7, 48));
  }

  void numbers_have_colours() {
    const std::pair<int, QColor> colors[] = {{0, {155, 0, 255}},      {1, {50, 95, 175, 185}},
                                             {2, {50, 95, 125, 185}}, {3, {10, 75, 25}},
                                             {4, {50, 45, 20}},       {-1, {50, 45, 20}}};
    for (const auto& [number, color] : colors) QCOMPARE(color_by_number(number), color);
  }

  void touching_is_not_overlapping() {
    const QRect rect(0, 0, 10, 10);
    QVERIFY(!edge_rects_overlap(rect, QRect(9, 0, 10, 10)));
    QVERIFY(edge_rects_overlap(rect, QRect(8, 0, 10, 10)));
    QVERIFY(!edge_rects_overlap(rect, QRect(0, 10, 10, 10)));
    QVERIFY(edge_rects_overlap(QRectF(rect), QRectF(9.5, 0, 10, 10)));
    QVERIFY(!edge_rects_overlap(QRectF(rect), QRectF(10, 0, 10, 10)));
  }
};

const AddTest<ItemPaintingTest> add("item_painting_test");
#include "item_painting_test.moc"
