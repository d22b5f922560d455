#include <QScrollBar>
#include <QTextBlock>
#include <QTextLayout>

#include "canvas/completion/picked_word.h"
#include "canvas/items/code_line_item.h"
#include "canvas/typing.h"
#include "test_registry.h"

namespace {

// "|" is the text cursor.
class SpokenCanvas : public TestCanvas {
 public:
  explicit SpokenCanvas(const QString& text) : TestCanvas(QString(text).remove('|')) {
    show(*this);
    put_cursor(*this, text);
  }

  void edit(const std::function<void(VoiceEditTarget&)>& change) {
    VoiceEditTarget* target = host().dictation_target.for_words();
    QVERIFY(target);
    target->edit_by_voice([&] { change(*target); });
  }
  void say(const QString& text) {
    edit([&text](VoiceEditTarget& target) { target.insertPlainText(text); });
  }
  void press(int key, Qt::KeyboardModifiers held = {}) {
    QTest::keyClick(&view(), Qt::Key(key), held);
  }
  QString text() { return text_with_cursor(scene()); }
};

}  // namespace

// Spoken words in the line in edit.
class VoiceEditTest : public QObject {
  Q_OBJECT

 private slots:
  void each_utterance_is_a_step_between_what_is_typed() {
    SpokenCanvas canvas("x = |\n");
    QTest::keyClicks(&canvas.view(), "a.");
    canvas.say("self");
    canvas.say("_name");
    QTest::keyClicks(&canvas.view(), "()");
    canvas.edit([](VoiceEditTarget& target) {
      target.delete_cursor_left(2);
      target.instead_nth_abs_before_cursor(1, "name", "Name");
      target.insertPlainText("s");
    });
    QCOMPARE(fault_of_undo(canvas, "x = \n"), "");
    for (const char* text : {"x = a.self_Names\n", "x = a.self_name()\n", "x = a.self_name\n",
                             "x = a.self\n", "x = a.\n", "x = \n"}) {
      QCOMPARE(canvas.scene().document().text(), text);
      canvas.press(Qt::Key_Z, Qt::ControlModifier);
    }
    QVERIFY(!canvas.widget.undo_stack.canUndo());
  }

  void a_word_takes_the_place_of_marked_text() {
    const struct {
      QString text;
      int key;
      QString before, expected;  // what stands before the word, and all with it
    } cases[] = {{"x = foo|\ny\n", Qt::Key_Home, "", "word|\ny\n"},
                 {"x = |foo\ny\n", Qt::Key_End, "x = ", "x = word|\ny\n"},
                 {"x = |foo\nbar = y\n", Qt::Key_Down, "x = ", "x = word|= y\n"},
                 {"x = foo\nbar = |y\n", Qt::Key_Up, "x = fo", "x = foword|y\n"},
                 {"if a:\n    x = foo\nyield|\n", Qt::Key_Up, "x", "if a:\n    xword|\n"}};
    for (const auto& [text, key, before, expected] : cases) {
      SpokenCanvas canvas(text);
      canvas.press(key, Qt::ShiftModifier);
      canvas.edit([&](VoiceEditTarget& target) {
        const auto [line, index] = target.get_line_text_and_cursor_pos();
        QCOMPARE(line.first(index), before);
        target.insertPlainText("word");
      });
      QCOMPARE(canvas.text(), expected);
      QCOMPARE(fault_of_undo(canvas, QString(text).remove('|')), "");
    }
  }

  void a_new_line_is_one_step() {
    SpokenCanvas canvas("if a:|\n");
    canvas.say(" ");
    canvas.host().dictation_target.for_words()->new_line();
    canvas.say("x");
    QCOMPARE(canvas.text(), "if a: \n    x|\n");
    QCOMPARE(canvas.widget.undo_stack.count(), 3);
    QCOMPARE(fault_of_undo(canvas, "if a:\n"), "");
  }

  void what_is_being_composed_stays_behind_the_word() {
    SpokenCanvas canvas("x = |1\n");
    compose(canvas.view(), "ni");
    canvas.say("self ");
    const CanvasCodeLineItem& item = *canvas.scene().edit().in_edit_text_item;
    const QTextLayout& layout = *item.document()->firstBlock().layout();
    QCOMPARE(layout.preeditAreaText(), "ni");
    QCOMPARE(layout.preeditAreaPosition(), item.textCursor().position());
    compose(canvas.view(), "nih");
    canvas.edit([](VoiceEditTarget& target) { target.delete_cursor_left(); });
    compose(canvas.view(), "", "你");
    QCOMPARE(canvas.text(), "x = self你|1\n");
  }

  void composing_can_begin_in_an_empty_file() {
    TestCanvas canvas;
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    QTest::mouseClick(canvas.view().viewport(), Qt::LeftButton, {}, {200, 200});
    for (const char* composed : {"n", "ni"}) {
      QInputMethodEvent event(composed, {});
      QCoreApplication::sendEvent(&canvas.view(), &event);
      QCOMPARE(canvas.scene().edit().in_edit_text_item->composed_text(), composed);
    }
  }

  void an_empty_house_gets_a_word_and_loses_it_again() {
    const QString text = "class A:\n    def f(self):\n        pass\n";
    SpokenCanvas canvas("class A:\n    def f(self):\n        pass|\n");
    canvas.edit([](VoiceEditTarget& target) { target.delete_cursor_left(4); });
    canvas.press(Qt::Key_Backspace);
    canvas.say("");
    canvas.say("word");
    canvas.edit([](VoiceEditTarget& target) { target.delete_cursor_left(4); });
    canvas.say("again");
    QVERIFY(canvas.scene().document().text().contains("again"));
    QCOMPARE(fault_of(canvas.scene().document()), "");
    canvas.scene().edit().leave();
    QCOMPARE(fault_of_undo(canvas, text), "");
  }

  void the_view_follows_the_word() {
    SpokenCanvas canvas(QString("x\n").repeated(200) + "y|\n");
    canvas.view().verticalScrollBar()->setValue(0);
    canvas.say("word");
    QVERIFY(canvas.view().is_item_visible(*canvas.line(201)));
  }

  void nothing_is_written_into_a_line_that_was_left() {
    SpokenCanvas canvas("x|\ny\n");
    VoiceEditTarget& old = *canvas.host().dictation_target.for_words();
    canvas.press(Qt::Key_Down);
    put_in_word(old, "word");
    canvas.scene().edit().leave();
    QVERIFY(!canvas.host().dictation_target.for_words());
    QCOMPARE(canvas.text(), "x\ny\n");
  }
};

const AddTest<VoiceEditTest> add("voice_edit_test");
#include "voice_edit_test.moc"
