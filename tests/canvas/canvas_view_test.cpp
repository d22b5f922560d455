#include "canvas/canvas_view.h"

#include <QLabel>
#include <QScrollBar>
#include <QWheelEvent>

#include "canvas/document/canvas_tree.h"
#include "canvas/editing/text_change.h"
#include "canvas/items/code_line_item.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/test_canvas.h"
#include "pointer.h"
#include "test_registry.h"

namespace {

constexpr QPoint up(0, 120);
constexpr QPoint down(0, -120);

// Enough lines to scroll a long way in both directions.
QString long_text() {
  QString text;
  for (int i = 0; i < 300; ++i) text += QString("value_%1 = %2\n").arg(i).arg(QString(200, '1'));
  return text;
}

void turn_wheel(QGraphicsView& view, const QPointF& place, const QPoint& turn,
                Qt::KeyboardModifiers keys = {}) {
  QWheelEvent event(place, view.viewport()->mapToGlobal(place), {}, turn, {}, keys,
                    Qt::NoScrollPhase, false);
  QCoreApplication::sendEvent(view.viewport(), &event);
}

QPoint bars(const QGraphicsView& view) {
  return {view.horizontalScrollBar()->value(), view.verticalScrollBar()->value()};
}

// A canvas in its window, away from all edges of the scene.
struct ShownCanvas : TestCanvas {
  ShownCanvas() : TestCanvas(long_text()) {
    widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&widget));
    view().horizontalScrollBar()->setValue(500);
    view().verticalScrollBar()->setValue(2000);
    QCOMPARE(bars(view()), QPoint(500, 2000));
  }
};

}  // namespace

class CanvasViewTest : public QObject {
  Q_OBJECT
 private slots:
  void scrolling_from_row_to_row_leaves_nothing_out() {
    const auto function = [](int length) {
      return "def f():\n" + QString("    x = 1\n").repeated(length) + '\n';
    };
    TestCanvas canvas(function(5) + function(5) + function(100) + function(5) + function(60));
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    CanvasView& view = canvas.view();
    QScrollBar& bar = *view.verticalScrollBar();
    QList<double> tops;  // of houses at the upper edge
    while (bar.value() < bar.maximum()) {
      const int old_place = bar.value();
      const int way = view.find_the_first_row_in_view();
      QVERIFY(way >= 0 && way <= view.viewport()->height());
      bar.setValue(old_place + (way ? way : view.viewport()->height() / 3));
      QVERIFY(bar.value() > old_place);
      if (!way || bar.value() < old_place + way) continue;
      const QRectF edge(view.mapToScene(0, 0), QSizeF(1000, 1));
      const QList<House*> houses = houses_in(*canvas.scene().document().canvas_whole_grid(), edge);
      QVERIFY(!houses.isEmpty());
      QVERIFY(std::abs(sheet_of(*houses.first()).top() - edge.top()) <= 1);
      tops += sheet_of(*houses.first()).top();
    }
    QCOMPARE(tops.size(), canvas.scene().document().canvas_whole_grid()->list0().size());
    QCOMPARE(view.find_the_first_row_in_view(), 0);
  }

  void zooming_keeps_the_point_under_the_pointer() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    const QPointF pointer(613, 127);
    const QPointF point = view.mapToScene(pointer.toPoint());
    for (int i = 0; i < 12; ++i) turn_wheel(view, pointer, up, Qt::ControlModifier);
    for (int i = 0; i < 15; ++i) turn_wheel(view, pointer, down, Qt::ShiftModifier);
    QCOMPARE(view.transform().m11(), std::pow(1.1, -3));
    QVERIFY((view.mapFromScene(point) - pointer.toPoint()).manhattanLength() <= 3);
  }

  void wheels_and_touchpads_zoom_both_ways() {
    struct {
      QPoint turn;
      int times;
      double scale;
    } const cases[] = {
        {up, 1, 1.1},
        {down, 1, 1 / 1.1},
        {{120, 0}, 1, 1.1},  // with Shift on some systems
        {{0, 15}, 20, 1.1 * 1.1},
        {{1, -7}, 20, 1 / 1.1},
        {{}, 1, 1},  // the end of a gesture
    };
    for (const auto& [turn, times, scale] : cases) {
      TestCanvas canvas;
      for (int i = 0; i < times; ++i) turn_wheel(canvas.view(), {20, 20}, turn, Qt::MetaModifier);
      QCOMPARE(canvas.view().transform().m11(), scale);
    }
  }

  void zoom_stops_at_its_limits() {
    TestCanvas canvas;
    CanvasView& view = canvas.view();
    for (int i = 0; i < 45; ++i) view.voice_fangda();
    QCOMPARE(view.transform().m11(), std::pow(1.1, 40));
    view.voice_fangda(false);
    QCOMPARE(view.transform().m11(), std::pow(1.1, 39));

    TestCanvas other;
    for (int i = 0; i < 35; ++i) other.view().voice_fangda(false);
    QCOMPARE(other.view().transform().m11(), std::pow(1.1, -29));
  }

  void who_zooms_by_voice_keeps_the_text_cursor_in_sight() {
    ShownCanvas canvas;
    CanvasScene& scene = *canvas.view().canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(1), 0});
    const auto place = [&] { return scene.item_in_edit()->cursor_rect_on_screen().center(); };
    const QPoint before = place();
    for (int i = 0; i < 20; ++i) canvas.view().voice_fangda();
    QVERIFY((place() - before).manhattanLength() < 30);
  }

  void the_wheel_scrolls() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    const int width = view.viewport()->width();
    struct {
      int x;
      QPoint turn, moved;
    } const cases[] = {{9, {0, 120}, {0, -53}},
                       {9, {0, -120}, {0, 53}},
                       {9, {0, 240}, {0, -80}},
                       {9, {0, 51}, {0, -31}},
                       {9, {0, 50}, {}},
                       {9, {0, -50}, {}},
                       {width - 100, {0, 120}, {0, -53}},
                       {width - 99, {0, 120}, {}},
                       {width - 99, {-120, 9}, {53, 0}},
                       {9, {30, 4}, {}},
                       {9, {30, -4}, {-34, 0}},
                       {9, {20, -120}, {0, 53}}};
    for (const auto& [x, turn, moved] : cases) {
      const QPoint before = bars(view);
      turn_wheel(view, {double(x), 30}, turn);
      QCOMPARE(bars(view) - before, moved);
    }
  }

  void the_middle_button_and_the_space_key_move_the_canvas() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    const QPoint on_a_line(300, 300);
    const LinePtr line = canvas.scene().line_at(view.mapToScene(on_a_line));
    canvas.scene().line_items().first_code_item(line)->setTextInteractionFlags(
        Qt::TextEditorInteraction);
    QTest::keyPress(&view, Qt::Key_Space);
    drag(view, on_a_line, on_a_line + QPoint(-30, 70));
    QTest::mouseDClick(view.viewport(), Qt::LeftButton, {}, on_a_line);  // two quick grabs
    QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, on_a_line);
    QTest::keyRelease(&view, Qt::Key_Space);
    QCOMPARE(bars(view), QPoint(530, 1930));
    QVERIFY(!canvas.scene().posline);
    QVERIFY(!canvas.scene().focusItem());

    drag(view, on_a_line, on_a_line + QPoint(30, -70), Qt::MiddleButton);
    QCOMPARE(bars(view), QPoint(500, 2000));
    QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, on_a_line);
    QCOMPARE(canvas.scene().posline, line);
  }

  void the_space_key_types_nothing_when_it_moves_the_canvas() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    CanvasScene& scene = canvas.scene();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    view.setFocus();
    scene.edit().enter({scene.line_at(view.mapToScene(300, 300)), 3});
    const auto hold_space = [&view] {
      for (const bool is_told : {true, false}) {
        for (const QEvent::Type type : {QEvent::KeyRelease, QEvent::KeyPress}) {
          QKeyEvent event(type, Qt::Key_Space, {}, " ", is_told);
          event.setTimestamp(7);
          QCoreApplication::sendEvent(&view, &event);
        }
      }
    };
    for (const Qt::Key mark : {Qt::Key_Left, Qt::Key_Down}) {
      QTest::keyClick(&view, Qt::Key_X);
      const QString text = scene.document().text();
      QTest::keyClick(&view, mark, Qt::ShiftModifier);
      QTest::keyPress(&view, Qt::Key_Space);
      hold_space();
      QVERIFY(scene.document().text() != text);
      drag(view, {300, 300}, {290, 290});
      hold_space();
      QTest::keyRelease(&view, Qt::Key_Space);
      QCOMPARE(scene.document().text(), text);

      QTest::keyClick(&view, mark, Qt::ShiftModifier);
      QTest::keyPress(&view, Qt::Key_Space);
      VoiceEditTarget& target = *canvas.host().dictation_target.for_words();
      target.edit_by_voice([&target] { target.insertPlainText("spoken"); });
      drag(view, {300, 300}, {290, 290});
      QTest::keyRelease(&view, Qt::Key_Space);
      QVERIFY(scene.document().text().contains(" spoken"));
      for (int step = 0; step < 3; ++step) scene.undo().undo();
    }
  }

  void a_slow_drag_on_a_fine_screen_does_not_slip() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    QTest::mousePress(view.viewport(), Qt::MiddleButton, {}, {300, 300});
    for (int i = 1; i <= 40; ++i)
      move_pointer(view, {300 + i * 0.4, 300 - i * 0.4}, Qt::MiddleButton);
    QCOMPARE(bars(view), QPoint(484, 2016));
  }

  void a_jump_brings_a_line_into_sight() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    for (const int number : {1, 290, 150}) {
      const LinePtr line = canvas.line(number);
      QCOMPARE(view.jump_to_item_line(line), false);
      QVERIFY(view.point_is_in_view(line->left(), line->top()) &&
              view.point_is_in_view(line->left(), line->bottom()));
    }
    CanvasItem& item = *canvas.scene().items_of(canvas.line(30)).first();
    QCOMPARE(view.jump_to_item_line(item), false);
    QVERIFY(view.visible_scene_rect().intersects(item.Rect()));
    QCOMPARE(canvas.host().past_line_list.last().line.lock(), canvas.line(30));
  }

  void a_jump_shows_the_whole_function_where_there_is_room() {
    QString text;
    for (int i = 0; i < 60; ++i) {
      text += QString("class Tide%1:\n").arg(i);
      for (int j = 0; j < 4; ++j)
        text += QString("    def level_%1(self):\n        a = 1\n        b = '%2'\n")
                    .arg(QString::number(j), QString(50, 'b'));
    }
    TestCanvas canvas(text);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    for (int number = 3; number < 780; number += 100) {
      const QRectF block = sheet_of(*get_house_of_item(*canvas.line(number)));
      canvas.view().jump_to_item_line(canvas.line(number));
      const QRectF seen = canvas.view().visible_scene_rect();
      QVERIFY(seen.left() <= block.left() && block.right() <= seen.right());
    }
  }

  void a_jump_to_a_line_in_sight_moves_nothing() {
    TestCanvas canvas("a = 1\nb = 2\n");
    canvas.widget.show();
    const QPoint before = bars(canvas.view());
    QCOMPARE(canvas.view().jump_to_item_line(canvas.line(2)), true);
    QCOMPARE(bars(canvas.view()), before);
  }

  void other_views_hold_still_while_a_line_is_in_edit() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    SceneView other(nullptr);
    other.setScene(&canvas.scene());
    other.show();
    canvas.scene().canvas_view = &other;
    canvas.scene().edit().stop_scrollContentsBy = true;

    const QPointF corner = view.mapToScene(0, 0);
    view.horizontalScrollBar()->setValue(0);
    view.verticalScrollBar()->setValue(100);
    QCOMPARE(bars(view), QPoint(500, 2000));
    QCOMPARE(view.mapToScene(0, 0), corner);

    // Unless they are asked to move.
    turn_wheel(view, {9, 9}, down);
    QCOMPARE(bars(view), QPoint(500, 2053));
    QCOMPARE(view.jump_to_item_line(canvas.line(1)), false);
    QVERIFY(view.point_is_in_view(canvas.line(1)->left(), canvas.line(1)->top()));
    QVERIFY(canvas.scene().edit().stop_scrollContentsBy);

    QFocusEvent focus(QEvent::FocusIn);
    QCoreApplication::sendEvent(&view, &focus);
    QCOMPARE(canvas.scene().canvas_view, &view);
    view.verticalScrollBar()->setValue(100);
    QCOMPARE(bars(view).y(), 100);
  }

  void a_column_follows_the_pointer_also_in_another_view() {
    TestCanvas canvas("def f():\n" + QString("    x\n").repeated(100));
    canvas.widget.show();
    SceneView other(nullptr);
    other.setScene(&canvas.scene());
    other.show();
    canvas.scene().canvas_view = &other;
    canvas.view().jump_to_item_line(canvas.line(60));
    canvas.scene().set_posline(canvas.line(60));
    const double top = canvas.line(60)->top();
    canvas.scene().columns().start_fix_y_line_manual(SceneColumns::Column);
    for (int y : {100, 120, 140}) move_pointer(canvas.view(), QPoint(200, y));
    QCOMPARE(canvas.line(60)->top(), top + 40);
  }

  void spoken_moves_stop_at_the_end_and_where_the_view_is_fixed() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    const QPoint third(view.viewport()->width() / 3, view.viewport()->height() / 3);
    view.moveViewUp_half();
    view.moveViewLeft_half(-1);
    QCOMPARE(bars(view), QPoint(500 + third.x(), 2000 - third.y()));
    QCOMPARE(canvas.messages, QStringList());
    view.moveViewDown_h(1'000'000);
    QCOMPARE(bars(view).y(), view.verticalScrollBar()->maximum());
    QCOMPARE(canvas.messages, QStringList("Bottom!"));

    view.fix_pos = true;
    view.moveViewUp_half();
    QCOMPARE(bars(view).y(), view.verticalScrollBar()->maximum());
  }

  void keys_go_to_the_voice_input_when_it_asks_for_them() {
    TestCanvas canvas;
    auto field = std::make_unique<CommandLineEdit>(canvas.scene());
    canvas.host().dictation_target.enter(*field, DictationTarget::Code);
    QTest::keyClicks(&canvas.view(), "a");
    canvas.host().dictation_target.enter(*field, DictationTarget::Voice);
    QTest::keyClicks(&canvas.view(), "b ");
    QCOMPARE(field->text(), "b ");
    field.reset();
    QTest::keyClicks(&canvas.view(), "c");
  }

  void tips_and_errors_are_counted_in_the_corner() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    const auto* label = view.viewport()->findChild<QLabel*>();
    QVERIFY(!label->isVisible());

    canvas.scene().syntax_tips().tip_info_lines = {canvas.line(1), canvas.line(2)};
    canvas.scene().syntax_tips().err_info_lines = {canvas.line(3)};
    view.show_tips_and_err();
    QVERIFY(label->isVisible());
    QCOMPARE(label->text(), "()tips: 2, <span style='color: #ff7b6b;'>err: 1</span>");
    canvas.scene().syntax_tips().err_info_lines.clear();
    turn_wheel(view, {9, 9}, down);
    QCOMPARE(label->text(), "tips: 2, err: 0");

    canvas.widget.resize(700, 500);
    QCoreApplication::processEvents();
    view.verticalScrollBar()->setValue(0);
    QCOMPARE(label->geometry().bottom(), view.viewport()->height() - 6);
    QVERIFY(view.viewport()->rect().contains(label->geometry()));
    QVERIFY(view.is_in_bottom_right_corner(label->geometry().center()));
  }

  void a_view_without_a_scene_takes_all_events() {
    TestCanvas canvas;
    CanvasView view(canvas.host());
    view.show();
    QVERIFY(QTest::qWaitForWindowExposed(&view));
    drag(view, {9, 9}, {20, 20}, Qt::MiddleButton);
    turn_wheel(view, {9, 9}, up);
    turn_wheel(view, {9, 9}, up, Qt::ControlModifier);
    QTest::keyClick(&view, Qt::Key_Space);
    view.show_tips_and_err();
    QCOMPARE(view.jump_to_item_line(LinePtr()), std::nullopt);
  }

  void there_is_code_in_sight_when_much_has_gone() {
    for (const QString& text :
         {QString("a = 1\n").repeated(2000), "a = 1\n" + QString("x").repeated(5000) + '\n'}) {
      TestCanvas canvas(text);
      canvas.widget.show();
      QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
      canvas.scene().edit().enter({canvas.line(int(text.count('\n'))), int(text.size())});
      canvas.scene().edit().leave();
      QVERIFY(!canvas.view().is_item_visible(*canvas.line(1)));
      change_text(canvas.scene(), "a = 1\n");
      QVERIFY(canvas.view().is_item_visible(*canvas.line(1)));
    }
  }

  void it_notes_where_the_pointer_is() {
    ShownCanvas canvas;
    CanvasView& view = canvas.view();
    const QPoint middle = view.viewport()->rect().center();
    canvas.scene().pointer().keypress_pos = {{1, 1}};
    for (int i = 0; i < 7; ++i) move_pointer(view, middle + QPoint(200, 97 + i));
    QCOMPARE(canvas.scene().pointer().keypress_pos.size(), 8);
    QCOMPARE(canvas.scene().pointer().keypress_pos.last(), middle + QPoint(200, 103));
    QVERIFY(!view.point_in_center_aera(middle + QPoint(200, 103)));
    QVERIFY(view.point_in_center_aera(middle + QPoint(-200, 100)));
  }
};

const AddTest<CanvasViewTest> add("canvas_view_test");
#include "canvas_view_test.moc"
