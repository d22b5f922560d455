#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

using Item = CanvasCodeLineItem;

class CodeLineTextTest : public QObject {
  Q_OBJECT
 private slots:
  // "|" is the cursor.
  void changes_the_text_around_the_cursor() {
    const struct {
      QString before;
      std::function<void(Item&)> change;
      QString after;
    } rows[] = {
        {"abcd|ef", [](Item& item) { item.delete_cursor_left(); }, "abc|ef"},
        {"abcd|ef", [](Item& item) { item.delete_chars_before_cursor(10); }, "|ef"},
        {"|ef", [](Item& item) { item.delete_chars_before_cursor(1); }, "|ef"},
        {"a😀|b", [](Item& item) { item.delete_cursor_left(); }, "a|b"},
        {"a|😀bc", [](Item& item) { item.delete_cursor_left(-2); }, "a|c"},
        {"abcd|ef", [](Item& item) { item.replace_chars_before_cursor(2, "x"); }, "abx|ef"},
        {"|ef", [](Item& item) { item.replace_chars_before_cursor(2, "x"); }, "x|ef"},

        {"abcab|", [](Item& item) { QVERIFY(item.delete_nth_abs_before_cursor(1, "ab")); }, "abc|"},
        {"abcab|", [](Item& item) { QVERIFY(item.delete_nth_abs_before_cursor(2, "ab")); }, "cab|"},
        {"abcab|", [](Item& item) { item.delete_nth_abs_before_cursor(2, "ab", true); }, "|cab"},
        {"abcab|", [](Item& item) { QVERIFY(!item.delete_nth_abs_before_cursor(3, "ab")); },
         "abcab|"},
        {"ab|c", [](Item& item) { QVERIFY(!item.delete_nth_abs_before_cursor(1, "bc")); }, "ab|c"},
        {"ab|c", [](Item& item) { QVERIFY(!item.delete_nth_abs_before_cursor(1, "")); }, "ab|c"},
        {"cat a|", [](Item& item) { item.delete_nth_abs_before_cursor(2, "a"); }, "ct a|"},
        {"aaa|", [](Item& item) { item.delete_nth_abs_before_cursor(1, "aa"); }, "a|"},
        {"abcab|d", [](Item& item) { item.instead_nth_abs_before_cursor(1, "ab", "xyz"); },
         "abcxyz|d"},
        {"abcab|d", [](Item& item) { item.instead_nth_abs_before_cursor(2, "ab", ""); }, "cab|d"},
        {"abcab|d", [](Item& item) { item.instead_nth_abs_before_cursor(1, "x", "y"); }, "abcab|d"},
        {"a|b", [](Item& item) { item.insert_text_before_first_non_space_in_line("y"); }, "ya|b"},
        {"|ab", [](Item& item) { item.insert_text_before_first_non_space_in_line("y"); }, "y|ab"},
        // What was deleted does not come back with the next change.
        {"ab cx|",
         [](Item& item) {
           item.delete_cursor_left();
           item.instead_nth_abs_before_cursor(1, "ab", "d");
         },
         "d c|"},

        {"abcdef|", [](Item& item) { item.del_words(1, 3); }, "adef|"},
        {"abcdef|", [](Item& item) { item.del_words(2, -1); }, "ab|"},
        {"abcdef|", [](Item& item) { item.del_words0(9, -1); }, "abcdef|"},

        {"a \t|b", &Item::moveCursorLeftSkippingSpaces, "a| \tb"},
        {"a \tb|", &Item::moveCursorLeftSkippingSpaces, "a \tb|"},
        {"   |", &Item::moveCursorLeftSkippingSpaces, "|   "},
        {"|ab", &Item::move_cursor_left, "|ab"},
        {"ab|", &Item::move_cursor_left, "a|b"},
        {"a|b", &Item::move_cursor_right, "ab|"},
        {"ab|", &Item::move_cursor_right, "ab|"},
        {"a|b", [](Item& item) { item.set_cursor_position(-5); }, "|ab"},
        {"a|b", [](Item& item) { item.set_cursor_position(9); }, "ab|"},
        {"a|b", [](Item& item) { item.set_cursor_position({}); }, "a|b"},
        {"a|b", [](Item& item) { item.set_cursor_position({}, true); }, "ab|"},
        {"a|b", [](Item& item) { QCOMPARE(item.put_cursor_at_index(-1).second, 2); }, "ab|"},
    };
    for (const auto& [before, change, after] : rows) {
      Item item(QString(before).remove('|'));
      item.set_cursor_position(before.indexOf('|'));
      change(item);
      const auto [text, cursor] = item.get_line_text_and_cursor_pos();
      QCOMPARE(QString(text).insert(cursor, '|'), after);
    }
  }

  void gives_the_text_before_the_cursor() {
    Item item("a = 12");
    item.set_cursor_position(3);
    const std::pair<int, QString> cases[] = {
        {-1, "a ="}, {5, "a = 1"}, {10, "a = 12"}, {0, ""}, {-2, ""}};
    for (const auto& [n, text] : cases) QCOMPARE(item.getTextBeforeCursor(n), text);
  }

  void keeps_characters_that_look_like_blanks() {
    const QString text = QString::fromUtf8("x = '\u00a0\u3000\t\u2028\x0c'  ");
    Item item(text);
    item.set_cursor_position(0);
    item.insert_text_before_first_non_space_in_line("a");
    QCOMPARE(item.toPlainText(), "a" + text);
  }

  void tells_the_scene_of_a_text_from_outside() {
    TestCanvas canvas("a = 1\n");
    CanvasScene& scene = canvas.scene();
    Item* item = scene.line_items().first_code_item(canvas.line(1));
    scene.search().searched_item_lines_info_at_press = {{canvas.line(1), 0, 1}};
    item->set_text("b");
    item->set_text("c = 2");
    QCOMPARE(item->toPlainText(), "c = 2");
    QCOMPARE(scene.line_items().changed_content_text_items, QList<QPointer<Item>>{item});
    QVERIFY(scene.search().searched_item_lines_info_at_press.isEmpty());

    scene.undo().record_typing();
    QCOMPARE(scene.document().text(), "c = 2\n");
    scene.undo().undo();
    QCOMPARE(item->toPlainText(), "a = 1");
  }
};

const AddTest<CodeLineTextTest> add("code_line_text_test");
#include "code_line_text_test.moc"
