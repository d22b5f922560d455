#include "shell/search/search_canvas_view.h"

#include <QScrollBar>

#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// Lines wider than any view.
QString long_text() {
  QString text;
  for (int i = 0; i < 300; ++i) text += QString("tide_%1 = %2\n").arg(i).arg(QString(300, '1'));
  return text;
}

struct ShownView : SearchCanvasView {
  ShownView() {
    resize(600, 400);
    show();
  }
  // With the number.
  QRect place_of(const LinePtr& line) const {
    const QRectF row = row_of(*line);
    return {mapFromScene(row.topLeft()), mapFromScene(row.bottomRight())};
  }
};

}  // namespace

class SearchCanvasViewTest : public QObject {
  Q_OBJECT
 private slots:
  void a_jump_ends_where_it_aims() {
    using Aim = SearchCanvasView::Aim;
    struct {
      Aim aim;
      std::optional<int> left, top;
    } const cases[] = {
        {Aim::InSight, {}, {}}, {Aim::LeftEdge, 10, {}}, {Aim::TopLeftCorner, 10, 0}};
    TestCanvas canvas(long_text());
    ShownView view;
    view.setScene(&canvas.scene());
    for (const auto& [aim, left, top] : cases) {
      for (const int number : {20, 200, 100}) {
        view.horizontalScrollBar()->setValue(2000);
        view.jump_to_item_line(canvas.scene(), canvas.line(number), aim);
        const QRect row = view.place_of(canvas.line(number));
        QVERIFY(view.viewport()->rect().contains(QRect(row.topLeft(), QSize(100, row.height()))));
        if (left) QCOMPARE(row.left(), *left);
        if (top) QCOMPARE(row.top(), *top);
        QCOMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(number));
      }
    }
  }

  void a_preview_goes_from_canvas_to_canvas() {
    TestCanvas canvas(long_text());
    ShownView view;
    {
      TestCanvas other(long_text());
      view.jump_to_item_line(other.scene(), other.line(200));
      QCOMPARE(view.canvas_scene(), &other.scene());
      view.jump_to_item_line(canvas.scene(), canvas.line(100));
      QCOMPARE(view.canvas_scene(), &canvas.scene());
      view.jump_to_item_line(other.scene(), other.line(200));
    }
    QCOMPARE(view.canvas_scene(), nullptr);
    view.grab();
    view.jump_to_item_line(canvas.scene(), canvas.line(100));

    view.jump_to_item_line(*canvas.scene().items_of(canvas.line(290)).first());
    const int y = view.place_of(canvas.line(290)).center().y();
    QVERIFY(0 < y && y < view.viewport()->height());
    QCOMPARE(canvas.scene().navigation().matched_item_need_show, canvas.line(290));
  }
};

const AddTest<SearchCanvasViewTest> add("search_canvas_view_test");
#include "search_canvas_view_test.moc"
