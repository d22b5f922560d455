#include "voice/edit_buttons.h"

#include <QClipboard>
#include <QLayout>

#include "spoken_canvas.h"
#include "test_registry.h"

class EditButtonsTest : public QObject {
  Q_OBJECT
 private slots:
  void they_stand_beside_marked_text() {
    const struct {
      int from, to;
      int height;
      bool fills_view = false;
    } cases[] = {{1, 1, 600}, {1, 2, 600}, {3, 1, 600}, {40, 41, 600}, {10, 20, 140, true}};
    for (const auto& [from, to, height, fills_view] : cases) {
      SpokenCanvas canvas(QString("tide = 1\n").repeated(50));
      canvas.widget.resize(300, height);
      EditButtons buttons(canvas.host());
      canvas.scene().highlighted_text().select({canvas.line(from), 0}, {canvas.line(to), 4});
      buttons.marked_text_changed(canvas.scene());
      QVERIFY(canvas.has_popup());
      const QRect row = SpokenCanvas::room_of(*canvas.popup());
      QVERIFY(SpokenCanvas::room_of(*canvas.view().viewport()).contains(row));
      QCOMPARE(row.intersects(*marked_room_on_screen(canvas.scene())), fills_view);
      QVERIFY(!row.intersects(canvas.scene().item_in_edit()->cursor_rect_on_screen()));
    }
  }

  void they_go_with_the_mark_and_the_voice_input() {
    SpokenCanvas canvas("tide = 1\n");
    EditButtons buttons(canvas.host());
    const auto mark = [&](int end) {
      canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(1), end});
      buttons.marked_text_changed(canvas.scene());
      return canvas.has_popup();
    };
    QVERIFY(mark(4));
    QVERIFY(!mark(0));
    canvas.voice.is_ready = false;
    QVERIFY(!mark(4));
  }

  void the_ai_area_is_not_asked_for_its_own_text() {
    SpokenCanvas canvas("tide = 1\n");
    CanvasWidget area(canvas.host(), CanvasKind::AiArea);
    area.canvas_scene()->create_canvas_scene_content_from_py("why\n");
    canvas.widget.layout()->addWidget(&area);
    EditButtons buttons(canvas.host());
    const auto last_button = [&](CanvasScene& scene) {
      const LinePtr line = scene.document().get_item_line_by_lineno_in_pyfile(1);
      scene.highlighted_text().select({line, 0}, {line, 3});
      buttons.marked_text_changed(scene);
      return canvas.has_popup() ? canvas.buttons().last()->text() : "no buttons";
    };
    QCOMPARE(last_button(canvas.scene()), "ask_ai");
    QTRY_COMPARE(last_button(*area.canvas_scene()), "search");
  }

  void a_click_leaves_the_keyboard_to_the_text() {
    SpokenCanvas canvas("tide = 1\n");
    EditButtons buttons(canvas.host());
    canvas.scene().highlighted_text().select({canvas.line(1), 7}, {canvas.line(1), 8});
    buttons.marked_text_changed(canvas.scene());
    const auto click = [&canvas](const QString& word) {
      for (QPushButton* button : canvas.buttons())
        if (button->text() == word) return QTest::mouseClick(button, Qt::LeftButton);
      QFAIL("no such button");
    };
    click("indent");
    QCOMPARE(canvas.scene().document().text(), "    tide = 1\n");
    click("dedent");
    click("cut");
    QVERIFY(!canvas.has_popup());
    QTest::keyClicks(QApplication::focusWidget(), "sea");
    QCOMPARE(canvas.scene().document().text(), "tide = sea\n");
    QCOMPARE(QGuiApplication::clipboard()->text(), "1");
  }
};

const AddTest<EditButtonsTest> add("edit_buttons_test");
#include "edit_buttons_test.moc"
