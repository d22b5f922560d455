#include "canvas/items/canvas_pixmap_item.h"
#include "canvas/items/code_line_item.h"
#include "test_registry.h"

namespace {

int ticks_to_end(CanvasItem& item) {
  item.effect.playing = true;
  int ticks = 0;
  while (item.effect.playing && ticks < 1000) {
    move_effect(item);
    ++ticks;
  }
  return ticks;
}

CanvasItemPtr new_picture() {
  CanvasItemPtr item(new CanvasPixmapItem("", "logo", QPixmap(100, 20)));
  item->setPos(100, 200);
  return item;
}

}  // namespace

class ItemEffectsTest : public QObject {
  Q_OBJECT
 private slots:
  void effects_end_where_they_began_data() {
    QTest::addColumn<int>("effect");
    QTest::addColumn<int>("ticks");
    QTest::addColumn<int>("ticks_again");
    QTest::newRow("fade in") << int(ItemEffect::FadeIn) << 11 << 11;
    QTest::newRow("fade out") << int(ItemEffect::FadeOut) << 10 << 10;
    QTest::newRow("slide open") << int(ItemEffect::SlideOpen) << 21 << 1;
    QTest::newRow("move in") << int(ItemEffect::MoveIn) << 31 << 31;
    QTest::newRow("rotate") << int(ItemEffect::Rotate) << 19 << 19;
    QTest::newRow("unfold") << int(ItemEffect::Unfold) << 21 << 1;
  }

  void effects_end_where_they_began() {
    QFETCH(int, effect);
    const CanvasItemPtr item = new_picture();
    item->effect.move_effect_flag = effect;
    for (const char* ticks : {"ticks", "ticks_again"}) {
      QCOMPARE(ticks_to_end(*item), *static_cast<int*>(QTest::qData(ticks, QMetaType::Int)));
      QCOMPARE(item->graphics().pos(), QPointF(100, 200));
      QCOMPARE(item->graphics().opacity(), 1);
      QVERIFY(item->graphics().transform().isIdentity());
      QVERIFY(!item->effect.paint_method && !item->effect.timer.isActive());
    }
  }

  void a_picture_unfolds_and_folds_at_its_place() {
    const CanvasItemPtr item = new_picture();
    for (const int effect : {ItemEffect::Unfold, ItemEffect::Fold}) {
      item->effect.move_effect_flag = effect;
      item->effect.current_slip_scale = 1;
      for (int i = 1; i <= 20; ++i) {
        move_effect(*item);
        QVERIFY(qAbs(item->scaleX() - (effect == ItemEffect::Fold ? 20 - i : i) / 20.0) < 1e-9);
        const QRectF place = item->graphics().sceneBoundingRect();
        QVERIFY2(place.left() > 74.9 && place.right() < 200.1, qPrintable(QString::number(i)));
      }
      QCOMPARE(ticks_to_end(*item), 1);
      QCOMPARE(item->graphics().transform().dx(), 0);
    }
    item->setScaleX(0.5);
    QCOMPARE(item->scaleX(), 0.5);
  }

  void the_first_steps_leave_the_place() {
    const CanvasItemPtr item = new_picture();
    item->effect.move_effect_flag = ItemEffect::MoveIn;
    for (const QPointF& place : {QPointF(390, 60), QPointF(380, 70)}) {
      move_effect(*item);
      QCOMPARE(item->graphics().pos(), place);
    }
    item->effect.move_effect_flag = ItemEffect::FadeIn;
    for (const double opacity : {0.0, 0.11, 0.22}) {
      move_effect(*item);
      QCOMPARE(item->graphics().opacity(), opacity);
    }
    item->effect.move_effect_flag = ItemEffect::Rotate;
    move_effect(*item);
    const QPointF pivot = item->graphics().transform().map(QPointF(50, 0));
    QVERIFY((pivot - QPointF(50, 0)).manhattanLength() < 1e-9);
  }

  void code_opens_by_itself_but_does_not_turn() {
    const CanvasItemPtr code(new CanvasCodeLineItem("x = 1"));
    for (const int effect : {0, 5, 6, 7, 8}) {
      code->effect.move_effect_flag = effect;
      QCOMPARE(ticks_to_end(*code), 1000);
      QVERIFY(code->graphics().transform().isIdentity());
    }
    code->effect.move_effect_flag = ItemEffect::SlideOpen;
    code->effect.paint_method = true;
    code->effect.timer.start();
    QTRY_VERIFY(!code->effect.playing);
    QCOMPARE(code->effect.current_height, code->h());
    QVERIFY(!code->effect.paint_method);
  }
};

const AddTest<ItemEffectsTest> add("item_effects_test");
#include "item_effects_test.moc"
