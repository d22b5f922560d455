#include "voice/offers/edit_buttons.h"

#include <QClipboard>
#include <QLayout>

#include "test_registry.h"
#include "voice/spoken_canvas.h"

namespace {

struct CanvasWithAi : TestCanvas {
  using TestCanvas::TestCanvas;
  QString asked;

 private:
  void add_lines_for_ai_scene(const QString& text) override { asked += text; }
};

}  // namespace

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
    canvas.numbers = VoiceInput::Numbered::Nothing;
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

  void a_word_acts_on_the_marked_text() {
    const QString text = "tide = 1\nif tide:\n    sea = tide\n";
    struct Place {
      int line;
      int index;
    };
    const struct {
      QString word;
      Place from, to;
      QString text;
      QString clipboard = "old";
    } cases[] = {{"del", {1, 0}, {1, 5}, "= 1\nif tide:\n    sea = tide\n"},
                 {"copy", {1, 0}, {1, 4}, text, "tide"},
                 {"cut", {1, 4}, {1, 8}, "tide\nif tide:\n    sea = tide\n", " = 1"},
                 {"paste", {1, 0}, {1, 4}, "old = 1\nif tide:\n    sea = tide\n"},
                 {"indent", {3, 0}, {3, 3}, "tide = 1\nif tide:\n        sea = tide\n"},
                 {"dedent", {3, 0}, {3, 3}, "tide = 1\nif tide:\nsea = tide\n"},
                 {"del", {1, 7}, {3, 6}, "tide = tide\n"},
                 {"copy", {1, 7}, {2, 2}, text, "1\nif"},
                 {"cut", {1, 7}, {3, 6}, "tide = tide\n", "1\nif tide:\n    sea = "},
                 {"paste", {1, 7}, {3, 6}, "tide = oldtide\n"},
                 {"indent", {2, 3}, {3, 3}, "tide = 1\n    if tide:\n        sea = tide\n"}};
    for (const auto& [word, from, to, after, clipboard] : cases) {
      TestCanvas canvas(text);
      QGuiApplication::clipboard()->setText("old");
      canvas.scene().highlighted_text().select({canvas.line(from.line), from.index},
                                               {canvas.line(to.line), to.index});
      copy_shiqu(canvas.scene(), word);
      QCOMPARE(canvas.scene().document().text(), after);
      QCOMPARE(QGuiApplication::clipboard()->text(), clipboard);
    }
  }

  void marked_text_goes_to_the_ai_area_and_stays_marked() {
    const struct {
      int from, to;
      QString asked;
    } cases[] = {
        {3, 3, "sea = tide"}, {3, 4, "sea = tide\nif sea:"}, {2, 3, "if tide:\n    sea = tide"}};
    for (const auto& [from, to, asked] : cases) {
      CanvasWithAi canvas("tide = 1\nif tide:\n    sea = tide\n    if sea:\n        pass\n");
      const LinePtr last = canvas.line(to);
      canvas.scene().highlighted_text().select({canvas.line(from), 0},
                                               {last, int(last->text_find().size())});
      const auto marked = canvas.scene().highlighted_text().all_ranges();
      copy_shiqu(canvas.scene(), "ask_ai");
      QCOMPARE(canvas.asked, asked);
      QVERIFY(canvas.scene().highlighted_text().all_ranges() == marked);
    }
  }

  void marked_text_is_searched() {
    TestCanvas canvas("tide = 1\nsea = tide\n");
    canvas.scene().highlighted_text().select({canvas.line(1), 0}, {canvas.line(1), 4});
    copy_shiqu(canvas.scene(), "search");
    QCOMPARE(canvas.scene().search().searched_item_lines_info.size(), 2);
  }
};

const AddTest<EditButtonsTest> add("edit_buttons_test");
#include "edit_buttons_test.moc"
