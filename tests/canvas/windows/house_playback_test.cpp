#include "canvas/windows/house_playback.h"

#include <QGraphicsTextItem>

#include "canvas/document/canvas_tree.h"
#include "canvas/test_canvas.h"
#include "canvas/windows/zoomable_canvas_view.h"
#include "test_registry.h"

namespace {

const QString source =
    "def f(a):\n"
    "\n"
    "    return 'a text that is too long for a single row of large letters'\n"
    "c = f(1)\n";

struct Playback : HousePlaybackWidget {
  explicit Playback(TestCanvas& canvas)
      : HousePlaybackWidget(canvas.scene(), get_house_of_item(*canvas.line(3))) {
    show();
    play_house();
  }

  const ZoomableCanvasView& view() const { return *findChild<ZoomableCanvasView*>(); }
  // What is shown, or nothing.
  QString text() const {
    const QList<QGraphicsItem*> items = view().scene()->items();
    return items.isEmpty() ? QString() : static_cast<QGraphicsTextItem*>(items[0])->toPlainText();
  }
};

}  // namespace

class HousePlaybackTest : public QObject {
  Q_OBJECT
 private slots:
  void shows_one_line_after_the_other_in_the_middle() {
    TestCanvas canvas(source);
    const Playback playback(canvas);
    for (const int number : {1, 3, 1}) {  // the blank line would show nothing
      QTRY_COMPARE(playback.text(), canvas.line(number)->text_find());
      const QRect room = playback.view().viewport()->rect();
      const QGraphicsItem& item = *playback.view().scene()->items()[0];
      const QRect place = playback.view().mapFromScene(item.sceneBoundingRect()).boundingRect();
      QVERIFY(room.contains(place));
      QVERIFY((place.center() - room.center()).manhattanLength() < 5);
      QVERIFY(place.height() > 40);
    }
  }

  void the_canvas_can_change_or_go_meanwhile() {
    TestCanvas edited(source);
    TestCanvas loaded(source);
    auto closed = std::make_unique<TestCanvas>(source);
    TestCanvas kept(source);
    const Playback of_edited(edited);
    const Playback of_loaded(loaded);
    const QPointer of_closed(new Playback(*closed));
    auto given_up = std::make_unique<Playback>(kept);
    QTRY_VERIFY(!given_up->text().isEmpty());

    edited.set_line(3, "pass");
    loaded.scene().create_canvas_scene_content_from_py("d = 1\n");
    closed.reset();
    QVERIFY(!of_closed);
    given_up.reset();
    QTRY_COMPARE(of_edited.text(), "pass");
    QTRY_VERIFY(of_loaded.isHidden());
    QCOMPARE(kept.scene().document().text(), source);
    QCOMPARE(kept.widget.undo_stack.count(), 0);
  }

  void goes_on_where_it_was_stopped() {
    TestCanvas canvas(source);
    Playback playback(canvas);
    QTRY_VERIFY(!playback.text().isEmpty());
    playback.stop_play_house();
    QTest::qWait(1800);  // longer than a line is shown
    QCOMPARE(playback.text(), "def f(a):");
    playback.play_house();
    QTRY_COMPARE(playback.text(), canvas.line(3)->text_find());
    QVERIFY(QTest::qWaitForWindowActive(&playback));
    QTest::keyClick(playback.windowHandle(), Qt::Key_Escape);
    QVERIFY(playback.isHidden());
  }
};

const AddTest<HousePlaybackTest> add("house_playback_test");
#include "house_playback_test.moc"
