#include "canvas/editing/ai_area_text.h"

#include <QScrollBar>

#include "canvas/document/conversation.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

const QString talk =
    "What is 潮汐?\n\nAi answer:\nA tide, as in\n```python\ndef f(a):\n    return 'a'\n```\nor\n"
    "```sh\nls class\n```\n";

struct TestArea {
  TestArea() {
    widget.resize(520, 640);
    widget.show();
    QCoreApplication::processEvents();  // it gets its size
  }
  QImage picture() { return view.viewport()->grab().toImage(); }
  LinePtr line(int number) { return scene.document().get_item_line_by_lineno_in_pyfile(number); }

  TestCanvas canvas;
  CanvasWidget widget{canvas.host(), CanvasKind::AiArea};
  CanvasScene& scene = *widget.canvas_scene();
  CanvasView& view = *widget.canvas_view();
};

}  // namespace

class AiAreaTextTest : public QObject {
  Q_OBJECT

 private slots:
  void what_was_read_out_is_the_same_after_it_was_added_again() {
    TestArea area;
    const QString text = "why\n\n\tdef f(a:\n  \n    b  \n\nAi answer:\n```\nx\n```\n";
    add_lines_for_ai_scene(area.scene, text);
    QCOMPARE(area.scene.document().text(), text);
    const QString all = ai_area_text(area.scene);
    clear_all_ai_lines(area.scene);
    QCOMPARE(ai_area_text(area.scene), "");
    add_lines_for_ai_scene(area.scene, all);
    QCOMPARE(ai_area_text(area.scene), all);
    add_lines_for_ai_scene(area.scene, "more\n\n");
    QCOMPARE(ai_area_text(area.scene), all + "\nmore\n\n");
  }

  void the_text_of_a_file_stays_as_it_is() {
    TestArea area;
    for (const QString text :
         {"", "\n", " ", "\n\n  \n", "a\r\n\tb\rc", "\ufeff# é\n\n", "\ufeff",
          "a\u2028b\f\x1b[1m\n", "My question:\n```python\nif a:\n \tb = '''\n", "x\r\r\n\ny",
          "\n\r"}) {
      replace_ai_lines(area.scene, text);
      QCOMPARE(area.scene.document().text(), text);
    }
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
    QCOMPARE(ai_area_text(area.scene), "z");
  }

  void nothing_moves_without_need() {
    TestArea area;
    area.widget.setStyleSheet("QScrollBar:vertical { width: 10px; }");  // less than usual
    const QScrollBar& down = *area.view.verticalScrollBar();
    const QScrollBar& across = *area.view.horizontalScrollBar();
    const auto ways = [&] {
      QCoreApplication::processEvents();
      return QSize(across.maximum(), down.maximum());
    };
    add_lines_for_ai_scene(area.scene, talk);
    QCOMPARE(ways(), QSize(0, 0));
    area.widget.resize(700, 400);
    QCOMPARE(ways(), QSize(0, 0));
    area.widget.resize(400, 300);
    QCOMPARE(ways(), QSize(0, 0));
    add_lines_for_ai_scene(area.scene, break_prose(QString("one and two ").repeated(300),
                                                   readable_columns(area.scene)));
    QCOMPARE(ways().width(), 0);
    QVERIFY(down.maximum() > 0);
    const double top = area.view.visible_scene_rect().top();
    QVERIFY(std::abs(area.line(13)->top() - top - 10) < 2);
    add_lines_for_ai_scene(area.scene, "short");
    QCOMPARE(down.value(), down.maximum());
    for (int width = 370; width < 390; ++width) {
      area.widget.resize(width, 300);
      clear_all_ai_lines(area.scene);
      const QString longest_line(readable_columns(area.scene), 'a');
      add_lines_for_ai_scene(area.scene, (longest_line + '\n').repeated(50));
      QCOMPARE(ways().width(), 0);
    }
    clear_all_ai_lines(area.scene);
    QCOMPARE(ways(), QSize(0, 0));
  }

  void a_line_looks_the_same_whether_it_was_in_edit_or_not() {
    TestArea area;
    clear_all_ai_lines(area.scene);
    add_lines_for_ai_scene(area.scene, talk);
    const QImage painted = area.picture();
    for (int number = 1; number <= 12; ++number) {
      area.scene.edit().enter({area.line(number), 0});
      QVERIFY(LineItems::has_items(*area.line(number)));
      area.scene.edit().leave();
      area.scene.posline = nullptr;
      area.scene.update();
      QVERIFY2(area.picture() == painted, qPrintable(area.line(number)->source()));
    }
  }
};

const AddTest<AiAreaTextTest> add("ai_area_text_test");
#include "ai_area_text_test.moc"
