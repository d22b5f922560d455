#include "canvas/canvas_scene.h"

#include <QScrollBar>

#include "base/ordered_json.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "canvas/windows/scene_json.h"
#include "pointer.h"
#include "test_registry.h"

namespace {

const QString tides =
    "import math\n"
    "\n"
    "class Harbour:\n"
    "    datum = 2.15  # metres\n"
    "\n"
    "    def level(self, moment):\n"
    "        return '潮位 🌊' if moment else None\n"
    "\n"
    "print(math.pi)\n";

QImage picture_of(CanvasScene& scene, double scale) {
  QImage image(1000, 700, QImage::Format_RGB32);
  QPainter painter(&image);
  scene.render(&painter, image.rect(), QRectF(0, 0, 1000 / scale, 700 / scale));
  return image;
}

void press(TestCanvas& canvas, const QPointF& place) {
  QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {},
                    canvas.view().mapFromScene(place));
}

QPointF middle_of(const CodeLine& line) {
  return {line.left() + line.w / 2, line.top() + line.h / 2};
}

}  // namespace

class CanvasSceneTest : public QObject {
  Q_OBJECT
 private slots:
  void a_line_looks_the_same_with_and_without_its_item_data() {
    QTest::addColumn<double>("scale");
    for (const double scale : {1.3, 1.0, 0.5, 0.3, 0.1}) QTest::addRow("%g", scale) << scale;
  }

  void a_line_looks_the_same_with_and_without_its_item() {
    QFETCH(double, scale);
    TestCanvas canvas(tides);
    const QImage painted = picture_of(canvas.scene(), scale);
    for (int number = 0; number <= 9; ++number) canvas.scene().items_of(canvas.line(number));
    for (const HousePtr& house : canvas.scene().document().get_all_flow_house_from_canvas_scene())
      canvas.scene().items_of(house->name_line());
    QCOMPARE(canvas.scene().items().size(), 12);
    QVERIFY(painted == picture_of(canvas.scene(), scale));
  }

  void a_press_gives_the_line_its_item_and_makes_it_current() {
    TestCanvas canvas(tides);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    const LinePtr line = canvas.line(4);
    press(canvas, middle_of(*line));
    QCOMPARE(canvas.scene().posline, line);
    QCOMPARE(canvas.scene().poshouse, canvas.line(3)->house());
    QCOMPARE(canvas.scene().pointer().activeline, line);
    QCOMPARE(canvas.scene().focusItem(), &canvas.scene().items_of(line)[0]->graphics());
    QCOMPARE(canvas.scene().upitem(*canvas.scene().items_of(line)[0]), line);

    const LinePtr name = canvas.line(3)->house()->name_line();
    press(canvas, middle_of(*name));
    QCOMPARE(canvas.scene().pointer().housename_line_atpoint, name);
    QVERIFY(!canvas.scene().pointer().activeline);
  }

  void a_press_beside_the_text_means_its_line() {
    TestCanvas canvas(
        "first = 1\nsecond = 2\n\nlast = 4\ndef wide():\n    return 'below the desk beside the "
        "lines'\n");
    canvas.widget.resize(1400, 1000);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    for (const double zoom : {0.7, 1.0, 2.1}) {
      canvas.view().setTransform(QTransform::fromScale(zoom, zoom));
      for (int number = 1; number <= 4; ++number) {
        const LinePtr line = canvas.line(number);
        const QRectF row = row_of(*line).adjusted(0, 1, 0, -1);
        const int length = int(line->text_find().size());
        const std::pair<QPointF, int> presses[] = {
            {{row.left() + 20, row.center().y()}, 0},  // on the number
            {{line->left() + 20, row.top()}, std::min(length, 2)},
            {{line->left() + 20, row.bottom()}, std::min(length, 2)},
            {{line->right() + 20, row.top()}, length},
            {{line->right() + 20, row.bottom()}, length},
            {{row.right() + 90, row.center().y()}, length}};  // on the desk
        for (const auto& [place, index] : presses) {
          canvas.scene().clearFocus();
          press(canvas, place);
          const CanvasCodeLineItem* item = canvas.scene().line_items().first_code_item(line);
          QCOMPARE(canvas.scene().focusItem(), item);
          QCOMPARE(item->textCursor().position(), index);
        }
      }
    }
    press(canvas, middle_of(*canvas.line(0)));  // the file's name
    QCOMPARE(canvas.scene().focusItem(),
             canvas.scene().line_items().first_code_item(canvas.line(1)));
  }

  void a_double_click_selects_the_line_and_moves_nothing() {
    TestCanvas canvas("x = '" + QString("long ").repeated(200) + "'\ny = 2\n");
    canvas.widget.show();
    canvas.widget.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    QWidget* viewport = canvas.view().viewport();
    const LinePtr line = canvas.line(1);
    for (const double x : {line->left() + 90, row_of(*line).left() + 20}) {
      const QPoint place = canvas.view().mapFromScene(QPointF(x, line->top() + 12));
      QTest::mouseClick(viewport, Qt::LeftButton, {}, place);
      QTest::mouseDClick(viewport, Qt::LeftButton, {}, place);
      move_pointer(canvas.view(), place + QPointF(1, 0), Qt::LeftButton);
      QTest::mouseRelease(viewport, Qt::LeftButton, {}, place);
      const CanvasCodeLineItem* item = canvas.scene().line_items().first_code_item(line);
      QCOMPARE(item->textCursor().selectedText(), line->text_find());
      QCOMPARE(canvas.view().horizontalScrollBar()->value(), 0);
      QTest::mouseClick(viewport, Qt::LeftButton, {}, place);  // as others mark a line
      QCOMPARE(item->textCursor().selectedText(), line->text_find());
      press(canvas, middle_of(*canvas.line(2)));
      QVERIFY(!item->textCursor().hasSelection());
    }
  }

  void items_that_nobody_needs_do_not_pile_up() {
    TestCanvas canvas(QString("x = 1\n").repeated(500));
    CanvasScene& scene = canvas.scene();
    scene.items_of(canvas.line(1))[0]->graphics().setFocus();
    scene.edit().in_edit_text_item = scene.line_items().first_code_item(canvas.line(2));
    for (int number = 3; number <= 500; ++number) scene.items_of(canvas.line(number));
    QTRY_VERIFY(scene.items().size() < 20);
    QVERIFY(LineItems::has_items(*canvas.line(1)) || !scene.focusItem());
    QVERIFY(LineItems::has_items(*canvas.line(2)));
    QVERIFY(LineItems::has_items(*canvas.line(500)));
  }

  void an_edit_reaches_the_items_and_moves_them() {
    TestCanvas canvas(tides);
    CanvasScene& scene = canvas.scene();
    const LinePtr line = canvas.line(9);
    CanvasItem* item = scene.items_of(line)[0];
    const double y = item->graphics().y();
    scene.document().set_text(line, "print('changed')");
    scene.document().insert_line(0, std::make_shared<CodeLine>("import sys"));
    scene.changed_layer_lists_check_subitems_and_boundary();
    QCOMPARE(item->toPlainText(), "print('changed')");
    QVERIFY(item->graphics().y() > y);
    QCOMPARE(item->graphics().y(), line->top());

    scene.document().take_line(line);
    scene.changed_layer_lists_check_subitems_and_boundary();
    QVERIFY(!item->graphics().scene());
    QCOMPARE(scene.items_of(line)[0], item);  // it waits with its line

    scene.document().set_text(line, "print('again')");
    scene.document().insert_line(0, line);
    scene.changed_layer_lists_check_subitems_and_boundary();
    QCOMPARE(item->graphics().scene(), &scene);
    QCOMPARE(item->toPlainText(), "print('again')");
  }

  void a_function_takes_the_items_of_its_name_along() {
    TestCanvas canvas("def tide():\n    pass\n");
    CanvasScene& scene = canvas.scene();
    const LinePtr header = canvas.line(1);
    const LinePtr name = header->house()->name_line();
    const LinePtr body = canvas.line(2);
    scene.document().take_line(body);
    scene.changed_layer_lists_check_subitems_and_boundary();
    const LinePtr placeholder = header->house()->list0()[0]->list0()[0];
    for (const LinePtr& line : {name, placeholder}) scene.items_of(line);
    scene.document().insert_line(1, body);
    scene.changed_layer_lists_check_subitems_and_boundary();
    QCOMPARE(scene.items().size(), 1);

    scene.document().take_line(header);
    scene.changed_layer_lists_check_subitems_and_boundary();
    QVERIFY(scene.items().isEmpty());
    scene.document().set_text(header, "def wave():");
    scene.document().insert_line(0, header);
    scene.changed_layer_lists_check_subitems_and_boundary();
    QCOMPARE(scene.items().size(), 1);
    QCOMPARE(scene.items_of(name)[0]->toPlainText(), "def wave():");
  }

  void lines_outlive_their_canvas() {
    LinePtr kept;
    {
      TestCanvas canvas(tides);
      kept = canvas.line(4);
      canvas.scene().items_of(kept);
      canvas.scene().create_canvas_scene_content_from_py("other = 1\n");
      QVERIFY(canvas.scene().items().isEmpty());
      canvas.scene().items_of(canvas.line(1));
      kept = canvas.line(1);
    }
    QCOMPARE(kept->text_find(), u"other = 1");
    QVERIFY(LineItems::has_items(*kept));
  }

  void columns_follow_the_pointer_until_a_press() {
    TestCanvas canvas("a = 1\nb = 2\nc = 3\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    CanvasScene& scene = canvas.scene();
    scene.columns().recreate_column_group_from_line(canvas.line(2));
    const LinePtr line = canvas.line(2);
    const double top = line->top();
    QVERIFY(line->left() > canvas.line(1)->right());
    const auto move_by = [&](int dy, Qt::MouseButton button) {
      scene.poscolumn = std::static_pointer_cast<LineColumn>(line->upitem());
      scene.columns().start_fix_y_line_manual(SceneColumns::Column);
      const QPoint start(300, 200);
      QTest::mouseMove(canvas.view().viewport(), start);
      QTest::mouseMove(canvas.view().viewport(), start + QPoint(0, dy));
      QCOMPARE(line->top(), top + dy);
      QTest::mouseClick(canvas.view().viewport(), button, {}, start + QPoint(0, dy));
    };
    move_by(30, Qt::RightButton);
    QCOMPARE(line->top(), top);
    move_by(40, Qt::LeftButton);
    QCOMPARE(line->top(), top + 40);
    QVERIFY(scene.saving().structure_list.join('\n').contains("shift"));

    scene.poshouse = scene.document().structure_house();
    scene.columns().show_as_single_column_group_for_poshouse();
    QCOMPARE(line->left(), canvas.line(1)->left());
  }

  void columns_are_joined_one_after_another() {
    TestCanvas canvas("a = 1\nb = 2\nc = 3\n");
    CanvasScene& scene = canvas.scene();
    for (const int number : {2, 3})
      scene.columns().recreate_column_group_from_line(canvas.line(number));
    scene.posline = canvas.line(3);
    scene.poscolumn = std::static_pointer_cast<LineColumn>(scene.posline->upitem());
    for (const int count : {3, 2, 1}) {
      QCOMPARE(scene.document().structure_house()->list0().size(), count);
      scene.columns().combine_column_by_pressmouse();
    }
  }

  void an_item_that_flies_in_lands_on_its_line() {
    TestCanvas canvas("a = 1\n");
    const LinePtr line = canvas.line(1);
    CanvasItem& item = *canvas.scene().items_of(line)[0];
    item.effect.move_effect_flag = ItemEffect::MoveIn;
    move_effect(item);
    canvas.scene().document().insert_line(0, std::make_shared<CodeLine>("b = 2"));
    canvas.scene().changed_layer_lists_check_subitems_and_boundary();
    QTRY_VERIFY(!item.effect.timer.isActive());
    QCOMPARE(item.graphics().y(), line->top());
  }

  void json_tells_what_stands_where() {
    TestCanvas canvas("if x:\n    logo\n");
    const Result<Json> json = parse_json(canvas_scene_to_json(canvas.scene()));
    QVERIFY(json.has_value());
    const Json second = (*json)["items"][1];
    QCOMPARE(second["text"].to_string(), "logo");
    QCOMPARE(second["indent"].to_integer(), 4);
    QCOMPARE(second["lineno"].to_integer(), 2);
    QCOMPARE(second["y"].to_double(), canvas.line(2)->top());
    QCOMPARE((*json)["canvas_size"][0].to_double(), canvas.scene().width());
  }

  void points_are_found_on_the_screen() {
    TestCanvas canvas(tides);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    const QPoint in_view = canvas.view().mapFromScene(QPointF(30, 50));
    const QPoint in_window = canvas.view().viewport()->mapTo(&canvas.widget, in_view);
    QCOMPARE(canvas.scene().scene_pos_to_main_window_pos({30, 50}), in_window);
    QCOMPARE(canvas.scene().scene_point_to_screen_point(30, 50),
             canvas.widget.mapToGlobal(in_window));

    SceneView other(nullptr);  // in a window of its own
    other.setScene(&canvas.scene());
    other.show();
    canvas.scene().canvas_view = &other;
    const QPoint on_screen = other.viewport()->mapToGlobal(other.mapFromScene(30, 50));
    QCOMPARE(canvas.scene().scene_pos_to_main_window_pos({30, 50}),
             canvas.widget.mapFromGlobal(on_screen));
    other.hide();
    QCOMPARE(&canvas.scene().view_in_use(), &canvas.view());
  }
};

const AddTest<CanvasSceneTest> add("canvas_scene_test");
#include "canvas_scene_test.moc"
