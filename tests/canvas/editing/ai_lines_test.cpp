#include "canvas/editing/ai_lines.h"

#include <QScrollBar>

#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

struct TestArea {
  TestArea() {
    widget.resize(520, 640);
    widget.show();
  }
  LinePtr line(int number) { return scene.document().get_item_line_by_lineno_in_pyfile(number); }

  TestCanvas canvas;
  CanvasWidget widget{canvas.host(), CanvasKind::AiArea};
  CanvasScene& scene = *widget.canvas_scene();
  CanvasView& view = *widget.canvas_view();
};

}  // namespace

class AiLinesTest : public QObject {
  Q_OBJECT

 private slots:
  void what_was_read_out_is_the_same_after_it_was_added_again() {
    TestArea area;
    const QString text = "why\n\n\tdef f(a:\n  \n    b  \n\nAi answer:\n```\nx\n```\n";
    add_lines_for_ai_scene(area.scene, text);
    QCOMPARE(area.scene.document().text(), text);
    const QString question = get_question_with_code(area.scene);
    const QString all = ai_area_text(area.scene);
    QCOMPARE(question, "why\n    def f(a:\n    b  \nAi answer:\n```\nx\n```");
    for (const QString& shown : {question, all}) {
      clear_all_ai_lines(area.scene);
      QCOMPARE(ai_area_text(area.scene), "");
      add_lines_for_ai_scene(area.scene, shown);
      QCOMPARE(get_question_with_code(area.scene), question);
      QCOMPARE(ai_area_text(area.scene), shown);
    }
    add_lines_for_ai_scene(area.scene, "more");
    QCOMPARE(ai_area_text(area.scene), all + "\nmore");
  }

  void whoever_types_goes_on_in_the_same_line() {
    TestArea area;
    QVERIFY(QTest::qWaitForWindowActive(&area.widget));
    area.view.setFocus();
    const LinePtr first = area.scene.document().structure_house()->list0()[0]->list0()[0];
    area.scene.edit().enter({first, 0});
    add_lines_for_ai_scene(area.scene, "a\nb");
    QTest::keyClicks(&area.view, "x");
    add_lines_for_ai_scene(area.scene, "c");
    QTest::keyClicks(&area.view, "y");
    QCOMPARE(ai_area_text(area.scene), "xya\nb\nc");
    clear_all_ai_lines(area.scene);
    QVERIFY(!area.scene.item_in_edit());
    QTest::keyClicks(&area.view, "z");
    QCOMPARE(ai_area_text(area.scene), "");
  }
};

const AddTest<AiLinesTest> add("ai_lines_test");
#include "ai_lines_test.moc"
