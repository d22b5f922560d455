#include "canvas/items/code_line_item.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"

using Item = CanvasCodeLineItem;

class CodeLineItemTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_character_at_a_place() {
    Item item("for x in 12:");
    item.setPos(100.5, 20);
    QCOMPARE(item.x_with_offset(), 104.5);
    for (int i = 0; i <= 12; ++i) {
      QCOMPARE(item.get_index_from_position(item.get_char_position(i)), i);
      QVERIFY(std::abs(item.get_cursor_pos_x(i) - item.get_char_position(i)) < 2);
    }
    QCOMPARE(item.get_index_from_position(item.x_with_offset() - item.w()), -12);
    QCOMPARE(item.get_character_pos_x_left(-3), 0);
    QCOMPARE(item.get_character_pos_x_left(99), item.w());
  }

  void an_empty_line_is_high_but_not_wide() {
    Item item("");
    QCOMPARE(item.w(), 0);
    QCOMPARE(item.h(), Item("x").h());
    QCOMPARE(item.get_index_from_position(50), 0);
    QCOMPARE(item.get_character_pos_x_left(0), 0);
  }

  void knows_its_place_in_the_line() {
    TestCanvas canvas("def f():\n    return 1\n");
    Item* item = canvas.scene().line_items().first_code_item(canvas.line(2));
    item->set_cursor_position(3);
    QVERIFY(!item->cursor_at_end());
    QCOMPARE(item->get_code_and_cursor_row_and_col(item->textCursor()),
             std::pair(QString("return 1"), 3));
    item->set_cursor_position({}, true);
    QVERIFY(item->cursor_at_end());
    QVERIFY(!Item("").cursor_at_end());
  }

  void tells_its_properties() {
    TestCanvas canvas("a = 1\nb = 2\n");
    record_of(*canvas.line(2)).err_info = {"a", "b"};
    Item* item = canvas.scene().line_items().first_code_item(canvas.line(2));
    item->setPos(100, 20);
    const ItemProperties expected = {{"x", "104.0"},
                                     {"y", "20.0"},
                                     {"width", QString::number(item->w())},
                                     {"height", QString::number(item->h())},
                                     {"text", "b = 2"},
                                     {"rectcategory", "rect level: [0, 0, 0, 0, 0, 1, 0]"},
                                     {"lineno", "lineno: 2"},
                                     {"err_info", "err_info: ['a', 'b']"}};
    QCOMPARE(item->output_property(), expected);
  }

  void a_double_click_selects_the_whole_line() {
    TestCanvas canvas("first = second\n");
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowExposed(&canvas.widget));
    Item* item = canvas.scene().line_items().first_code_item(canvas.line(1));
    const QPoint place = canvas.view().mapFromScene(item->sceneBoundingRect().center());
    QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {}, place);
    QTest::mouseDClick(canvas.view().viewport(), Qt::LeftButton, {}, place);
    QCOMPARE(item->textCursor().selectedText(), "first = second");
  }
};

const AddTest<CodeLineItemTest> add("code_line_item_test");
#include "code_line_item_test.moc"
