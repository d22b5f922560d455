#include "voice/fields/voice_line_edit.h"

#include <QClipboard>
#include <QLayout>
#include <QMenu>

#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/fields/cursor_edits.h"

namespace {

// Counts what is offered.
class OfferCount : public WordHelpers {
 public:
  int offers = 0;
  int clears = 0;

  void show_buquan_for_text_edit_2(VoiceEditTarget&, const QStringList&, bool) override {
    ++offers;
  }
  void clear_candidates() override { ++clears; }
};

// The field beside a canvas.
class FieldCanvas : public TestCanvas {
 public:
  explicit FieldCanvas(const QString& text = {}) : TestCanvas("a = 1\n") {
    widget.layout()->addWidget(field);
    widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&widget));
    // "|" is the cursor.
    field->setPlainText(QString(text).remove('|'));
    field->set_cursor_position(std::max(int(text.indexOf('|')), 0));
  }
  QString shown() const {
    auto [whole, cursor] = field->get_text_and_cursor_pos();
    return whole.insert(cursor, '|');
  }
  void say(const QString& text) {
    field->edit_by_voice([&] { field->insertPlainText(text); });
  }
  void press(QKeySequence::StandardKey key) { QTest::keySequence(field, QKeySequence(key)); }

  OfferCount words;
  struct Listening : VoiceInput {
    bool vosk_ready() const override { return is_ready; }
    void backto_daima() override { ++returns; }
    bool is_ready = false;
    int returns = 0;
  } voice;
  VoiceLineEdit* field = new VoiceLineEdit(host());

 private:
  WordHelpers& word_helpers() override { return words; }
  VoiceInput& voice_input() override { return voice; }
};

}  // namespace

class VoiceLineEditTest : public QObject {
  Q_OBJECT
 private slots:
  void changes_the_text_around_the_cursor() {
    using Edit = VoiceEditTarget;
    const struct {
      QString before;
      std::function<void(Edit&)> change;
      QString after;
    } rows[] = {
        {"foo\nfoo|", [](Edit& edit) { edit.delete_nth_abs_before_cursor(2, "foo"); }, "\nfoo|"},
        {"foo |foo", [](Edit& edit) { edit.delete_nth_abs_before_cursor(2, "foo"); }, "foo |foo"},
        {"x = foo(foo)|",
         [](Edit& edit) { edit.instead_nth_abs_before_cursor(1, "foo", "longer"); },
         "x = foo(longer)|"},
        {"a\n    x =| 1\nb",
         [](Edit& edit) { edit.insert_text_before_first_non_space_in_line("not "); },
         "a\n    not x =| 1\nb"},
        {"a\n  |  x", [](Edit& edit) { edit.insert_text_before_first_non_space_in_line("y"); },
         "a\n  |  yx"},
        {"a😀|b", [](Edit& edit) { edit.delete_cursor_left(); }, "a|b"},
        {"a\nb|", [](Edit& edit) { edit.delete_cursor_left(2); }, "a|"},
        {"a|b", [](Edit& edit) { edit.set_cursor_position({}, true); }, "ab|"},
        {"a|b", [](Edit& edit) { edit.set_cursor_position({}); }, "a|b"},
        {"a|b", [](Edit& edit) { edit.move_cursor_left(); }, "|ab"},

        {"foo bar|", [](Edit& edit) { delete_value_times(edit); }, "foo |"},
        {"foo  |", [](Edit& edit) { delete_value_times(edit); }, "foo|"},
        {"ab12|", [](Edit& edit) { delete_value_times(edit); }, "ab|"},
        {"ab12 😀|", [](Edit& edit) { delete_value_times(edit); }, "ab|"},
        {"x = y|z", [](Edit& edit) { delete_value_times(edit, 4); }, "|z"},
        {"foo bar2|", cursor_move_left_value, "foo |bar2"},
        {"foo |bar", cursor_move_left_value, "foo| bar"},
        {"|foo bar", cursor_move_right_value, "foo |bar"},
        {"foo| bar", cursor_move_right_value, "foo |bar"},
        {"f(ba|r)", cursor_move_right_value, "f(bar)|"},
        {"a|b\nc", set_cursor_end_of_line, "ab|\nc"},
        {"a\nb|c", set_cursor_end_of_line, "a\nbc|"},
        {"x|", [](Edit& edit) { insert_text_after_cursor(edit, "y", true); }, "x\ny|"},
        {"x|", [](Edit& edit) { insert_text_after_cursor(edit, "y"); }, "xy|"},
        {"x|z", [](Edit& edit) { insert_text_after_cursor(edit, "y", true); }, "xy|z"},
        {"x\n |", [](Edit& edit) { insert_text_after_cursor(edit, "y", true); }, "x\n y|"},
        {"a|bc", [](Edit& edit) { append_text(edit, "!"); }, "abc!|"},
        {"if a:\nx|", increase_indent, "if a:\n    x|"},
        {"if a:\n    x|", increase_indent, "if a:\nx|"},
        {"  if a:\n     | x", increase_indent, "  if a:\n  |x"},
        {"|x", increase_indent, "    |x"},

        {"ab|cd", [](Edit& edit) { input_cursor_move_left(edit, 5); }, "|abcd"},
        {"ab|cd", [](Edit& edit) { input_cursor_move_left(edit, -9); }, "abcd|"},
        {"a😀|b", [](Edit& edit) { input_cursor_move_left(edit); }, "a|😀b"},
        {"ab\nabc|d\na", [](Edit& edit) { input_cursor_move_up(edit); }, "ab|\nabcd\na"},
        {"a|b\nc", [](Edit& edit) { input_cursor_move_up(edit); }, "|ab\nc"},
        {"a\nb\nc|", [](Edit& edit) { input_cursor_move_up(edit, 9); }, "a|\nb\nc"},
        {"|a\nb\nc\nd\ne", [](Edit& edit) { input_cursor_move_up(edit, -1); }, "a\n|b\nc\nd\ne"},
        {"|a\nb\nc\nd\ne", [](Edit& edit) { input_cursor_move_up(edit, -3); }, "a\nb\nc\n|d\ne"},
        {"ab|c\nd😀", [](Edit& edit) { input_cursor_move_up(edit, -1); }, "abc\nd|😀"},
        {"a\n|bc", [](Edit& edit) { input_cursor_move_up(edit, -1); }, "a\nbc|"},
        {"a\nbc|", [](Edit& edit) { input_cursor_move_up(edit, -1); }, "|a\nbc"},
        {"a|bcd", [](Edit& edit) { delete_cursor_right(edit, 2); }, "a|d"},
        {"a|😀b", [](Edit& edit) { delete_cursor_right(edit); }, "a|b"},
        {"a|b", [](Edit& edit) { delete_cursor_right(edit, 9); }, "a|"},
        {"abcd|",
         [](Edit& edit) {
           static_cast<VoiceLineEdit&>(edit).moveCursor(QTextCursor::Start,
                                                        QTextCursor::KeepAnchor);
           delete_cursor_right(edit, 3);
         },
         "|d"},

        {"    if a:|", [](Edit& edit) { edit.new_line(); }, "    if a:\n        |"},
        {"    break|", [](Edit& edit) { edit.new_line(); }, "    break\n|"},
        {"  elsewhere|\nx", [](Edit& edit) { edit.new_line(); }, "  elsewhere\n  |\nx"},
        {"|    if a:", [](Edit& edit) { edit.new_line(); }, "\n    |if a:"},
        {"    x =| 1", [](Edit& edit) { edit.new_line(); }, "    x =\n    |1"},
        {"if a:|\nb", [](Edit& edit) { edit.new_line(); }, "if a:\n    |\nb"},
    };
    FieldCanvas canvas;
    for (const auto& [before, change, after] : rows) {
      canvas.field->setPlainText(QString(before).remove('|'));
      canvas.field->set_cursor_position(int(before.indexOf('|')));
      change(*canvas.field);
      QCOMPARE(canvas.shown(), after);
    }
  }

  void tells_the_indentation_of_its_line() {
    const FieldCanvas canvas("if x:\n\t  y|\n");
    QCOMPARE(get_indent_of_current_line(*canvas.field), std::pair(6, QString("\t  y")));
    QCOMPARE(get_previous_line_text(*canvas.field), "if x:");
  }

  void spoken_and_typed_text_is_taken_back_in_steps() {
    FieldCanvas canvas;
    canvas.field->setFocus();
    QTest::keyClicks(canvas.field, "ab");
    canvas.say(" tide");
    canvas.say(" sea");
    QTest::keyClicks(canvas.field, "cd");
    QStringList texts;
    for (int i = 0; i < 5; ++i) {
      texts += canvas.shown();
      canvas.press(QKeySequence::Undo);
    }
    QCOMPARE(texts, QStringList({"ab tide seacd|", "ab tide sea|", "ab tide|", "ab|", "|"}));
    canvas.press(QKeySequence::Redo);
    canvas.press(QKeySequence::Redo);
    QCOMPARE(canvas.shown(), "ab tide|");
  }

  void a_list_that_only_shows_words_asks_for_none() {
    FieldCanvas canvas;
    canvas.voice.is_ready = true;
    canvas.field->setFocus();
    QTest::keyClicks(canvas.field, "na");
    QTRY_COMPARE(canvas.words.offers, 1);
    canvas.field->setReadOnly(true);
    canvas.field->setPlainText("91.   name");  // or what is offered would take itself back
    QTest::qWait(2 * WordHelpers::typing_pause);
    QCOMPARE(canvas.words.offers, 1);
  }

  void a_pause_ends_a_step_of_typing() {
    FieldCanvas canvas;
    QTest::keyClicks(canvas.field, "ab");
    QTest::qWait(1100);
    QTest::keyClicks(canvas.field, "cd");
    canvas.press(QKeySequence::Undo);
    QCOMPARE(canvas.shown(), "ab|");
  }

  void the_menu_takes_back_steps_too() {
    FieldCanvas canvas;
    canvas.say("tide");
    QContextMenuEvent event(QContextMenuEvent::Mouse, {5, 5}, canvas.field->mapToGlobal(QPoint()));
    QCoreApplication::sendEvent(canvas.field->viewport(), &event);
    auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    QVERIFY(menu);
    QVERIFY(!menu->findChild<QAction*>("edit-redo")->isEnabled());
    menu->findChild<QAction*>("edit-undo")->trigger();
    menu->close();
    QCOMPARE(canvas.shown(), "|");
  }

  void pasted_text_is_plain() {
    FieldCanvas canvas;
    auto* data = new QMimeData;
    data->setHtml("<b>tide</b>");
    data->setText("tide");
    QGuiApplication::clipboard()->setMimeData(data);
    canvas.field->paste();
    QCOMPARE(canvas.field->toPlainText(), "tide");
    QVERIFY(!canvas.field->textCursor().charFormat().font().bold());
  }

  void who_enters_it_dictates_there() {
    FieldCanvas canvas;
    DictationTarget& target = canvas.host().dictation_target;
    const auto enter_code = [&] {
      canvas.view().setFocus();
      canvas.scene().edit().enter({canvas.line(1), -1});
    };
    const auto is_entered = [&] {
      const bool is_clear = canvas.words.clears > 0;
      canvas.words.clears = 0;
      return target.for_words() == canvas.field && is_clear;
    };
    enter_code();
    QVERIFY(target.for_words() && target.for_words() != canvas.field);
    canvas.words.clears = 0;
    QTest::mouseClick(canvas.field->viewport(), Qt::LeftButton);
    QVERIFY(is_entered());
    QCOMPARE(canvas.voice.returns, 1);
    QTest::keyClicks(QApplication::focusWidget(), "b");
    QCOMPARE(canvas.shown(), "b|");
    enter_code();
    canvas.field->setFocus(Qt::TabFocusReason);
    QVERIFY(is_entered());
    QCOMPARE(canvas.voice.returns, 1);  // the focus can come by itself
    canvas.field->hide();
    QVERIFY(!target.for_words());
    QCOMPARE(canvas.scene().document().text(), "a = 1\n");
  }
};

const AddTest<VoiceLineEditTest> add("voice_line_edit_test");
#include "voice_line_edit_test.moc"
