#include "canvas/windows/zoomable_canvas_view.h"

#include <QScrollBar>
#include <QWheelEvent>

#include "canvas/items/canvas_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

class ZoomableCanvasViewTest : public QObject {
  Q_OBJECT
 private slots:
  void jumps_put_a_line_into_the_corner() {
    TestCanvas canvas(QString("value = 'many words, one after the other'\n").repeated(300));
    ZoomableCanvasView view;
    view.setScene(&canvas.scene());
    view.resize(100, 200);
    CanvasItem& item = *canvas.scene().items_of(canvas.line(100)).first();

    view.jump_to_item_line(item, false);
    QCOMPARE(view.mapFromScene(item.graphics().scenePos()).x(), 0);
    QVERIFY(view.mapFromScene(item.graphics().scenePos()).y() > 0);
    view.jump_to_item_line(canvas.line(100));
    QCOMPARE(view.mapFromScene(item.graphics().scenePos()), QPoint(0, 0));
  }

  void an_item_ten_times_its_size_stands_in_the_middle() {
    TestCanvas canvas("value = 1\n");
    ZoomableCanvasView view;
    view.setScene(&canvas.scene());
    CanvasItem& item = *canvas.scene().items_of(canvas.line(1)).first();
    item.graphics().setScale(10);
    view.set_item_to_view_center(item);
    QCOMPARE(item.graphics().sceneBoundingRect().center(),
             view.mapToScene(view.viewport()->rect().center()));
  }

  void the_wheel_zooms_without_limits() {
    TestCanvas canvas("value = 1\n");
    ZoomableCanvasView view;
    view.setScene(&canvas.scene());
    const auto turn = [&view](int delta) {
      QWheelEvent event({9, 9}, {9, 9}, {}, {0, delta}, {}, {}, Qt::NoScrollPhase, false);
      QCoreApplication::sendEvent(view.viewport(), &event);
    };
    for (int i = 0; i < 60; ++i) turn(120);
    QCOMPARE(view.transform().m11(), std::pow(1.1, 60));
    for (int i = 0; i < 8; ++i) turn(-15);  // a touchpad
    QCOMPARE(view.transform().m11(), std::pow(1.1, 60) * 0.9);
  }
};

const AddTest<ZoomableCanvasViewTest> add("zoomable_canvas_view_test");
#include "zoomable_canvas_view_test.moc"
