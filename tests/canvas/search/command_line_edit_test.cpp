#include "canvas/search/command_line_edit.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLayout>

#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

// "|" is the cursor.
void set_text(CommandLineEdit& edit, const QString& text) {
  edit.setText(QString(text).remove('|'));
  edit.set_cursor_position(text.indexOf('|'));
}

QString text_with_cursor(const CommandLineEdit& edit) {
  auto [text, cursor] = edit.get_line_text_and_cursor_pos();
  return text.insert(cursor, '|');
}

// "+f" presses a key, "-f" lets it go.
void type(QWidget& edit, const QString& keys) {
  for (int i = 0; i < keys.size(); i += 2) {
    const QTest::KeyAction action = keys[i] == '+' ? QTest::Press : QTest::Release;
    QTest::sendKeyEvent(action, &edit, QTest::asciiToKey(keys[i + 1].toLatin1()), keys[i + 1], {});
  }
}

// A search line over a canvas.
struct Line {
  Line() {
    canvas.widget.layout()->addWidget(edit);
    canvas.widget.show();
    edit->setFocus();
    point_at({300, 200});
  }
  // Not by QTest::mouseMove(), which another window may get.
  void point_at(const QPoint& place) {
    QWidget* viewport = canvas.view().viewport();
    const QPoint on_screen = viewport->mapToGlobal(place);
    QCursor::setPos(on_screen);
    QMouseEvent move(QEvent::MouseMove, place, on_screen, Qt::NoButton, {}, {});
    QCoreApplication::sendEvent(viewport, &move);
  }

  TestCanvas canvas;
  CommandLineEdit* edit = new CommandLineEdit(canvas.scene());
};

}  // namespace

class CommandLineEditTest : public QObject {
  Q_OBJECT
 private slots:
  void changes_the_text_around_the_cursor() {
    using Edit = CommandLineEdit;
    const struct {
      QString before;
      std::function<void(Edit&)> change;
      QString after;
    } rows[] = {
        {"x = a + a|", [](Edit& edit) { edit.delete_nth_abs_before_cursor(1, "a"); }, "x = a + |"},
        {"x = a + a|", [](Edit& edit) { edit.delete_nth_abs_before_cursor(2, "a"); }, "x =  + a|"},
        {"x = a| + a", [](Edit& edit) { edit.delete_nth_abs_before_cursor(1, "a"); }, "x = | + a"},
        {"x = a + a|", [](Edit& edit) { edit.delete_nth_abs_before_cursor(3, "a"); }, "x = a + a|"},
        {"ab|c", [](Edit& edit) { edit.delete_nth_abs_before_cursor(1, "bc"); }, "ab|c"},
        {"ab|c", [](Edit& edit) { edit.delete_nth_abs_before_cursor(1, ""); }, "ab|c"},
        {"axb|", [](Edit& edit) { edit.delete_nth_abs_before_cursor(1, "a.b"); }, "axb|"},
        {"aaa|", [](Edit& edit) { edit.delete_nth_abs_before_cursor(1, "aa"); }, "a|"},
        {"foo(bar)|", [](Edit& edit) { edit.instead_nth_abs_before_cursor(1, "bar", "baz_qux"); },
         "foo(baz_qux)|"},

        {"    return x|",
         [](Edit& edit) { edit.insert_text_before_first_non_space_in_line("not "); },
         "    not return x|"},
        {"    |return x",
         [](Edit& edit) { edit.insert_text_before_first_non_space_in_line("not "); },
         "    not |return x"},
        {"  |  return x",
         [](Edit& edit) { edit.insert_text_before_first_non_space_in_line("not "); },
         "  |  not return x"},
        {" \t|", [](Edit& edit) { edit.insert_text_before_first_non_space_in_line("a"); }, " \ta|"},

        {"abcd|", [](Edit& edit) { edit.move_cursor_left(5); }, "|abcd"},
        {"abc|d", [](Edit& edit) { edit.move_cursor_right(5); }, "abcd|"},
        {"ab|cd", [](Edit& edit) { edit.delete_cursor_left(3); }, "|cd"},
        {"|cd", [](Edit& edit) { edit.delete_cursor_left(); }, "|cd"},
        {"a|bcd", [](Edit& edit) { edit.delete_cursor_left(-2); }, "a|d"},
        {"a😀|b", [](Edit& edit) { edit.delete_cursor_left(); }, "a|b"},
        {"abcdef|",
         [](Edit& edit) {
           edit.setSelection(1, 3);
           edit.insertPlainText("x");
         },
         "ax|ef"},
        {"a|b", [](Edit& edit) { edit.insertPlainText("x\r\ny\n"); }, "ax y |b"},
    };
    TestCanvas canvas;
    for (const auto& [before, change, after] : rows) {
      CommandLineEdit edit(canvas.scene());
      set_text(edit, before);
      change(edit);
      QCOMPARE(text_with_cursor(edit), after);
    }
  }

  void each_utterance_is_undone_by_itself() {
    TestCanvas canvas;
    CommandLineEdit edit(canvas.scene());
    const QSignalSpy changes(&edit, &QLineEdit::textEdited);
    QStringList texts;
    const auto speak = [&](const std::function<void()>& change) {
      texts += edit.text();
      const qsizetype count = changes.size();
      edit.edit_by_voice(change);
      QCOMPARE(changes.size(), count + 1);
    };
    speak([&] { edit.insertPlainText("read"); });
    speak([&] { edit.insertPlainText("_old"); });
    texts += edit.text();
    QTest::keyClicks(&edit, "xy");
    speak([&] { edit.insertPlainText(" line"); });
    speak([&] {
      edit.delete_cursor_left(5);
      edit.instead_nth_abs_before_cursor(1, "old", "new");
      edit.insertPlainText("z");
      edit.move_cursor_left();
    });
    QCOMPARE(text_with_cursor(edit), "read_newxy|z");
    edit.selectAll();
    speak([&] {
      QCOMPARE(edit.get_line_text_and_cursor_pos().second, 0);
      edit.insertPlainText("all");
    });
    texts += edit.text();
    QTest::keyClicks(&edit, "xy");
    while (!texts.isEmpty()) {
      edit.undo();
      QCOMPARE(edit.text(), texts.takeLast());
    }
    QVERIFY(!edit.isUndoAvailable());
  }

  void the_user_goes_on_at_the_same_place_after_an_undo() {
    TestCanvas canvas;
    CommandLineEdit edit(canvas.scene());
    QTest::keyClicks(&edit, "self.name");
    edit.edit_by_voice([&] { edit.replace_characters(4, 1, " = "); });
    QTest::keyClick(&edit, Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(text_with_cursor(edit), "self.name|");
    QVERIFY(!edit.hasSelectedText());
    QTest::keyClick(&edit, Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
    QCOMPARE(text_with_cursor(edit), "self = name|");
  }

  void offers_words_for_what_is_typed_or_spoken() {
    struct : WordHelpers {
      void show_buquan_for_text_edit_2(VoiceEditTarget& target, const QStringList&, bool) override {
        offered_for = target.get_line_text_and_cursor_pos().first;
      }
      void hide_words() override { offered_for = "hidden"; }
      QString offered_for;
    } words;
    struct WordLine : TestCanvas {
      explicit WordLine(WordHelpers& helpers) : helpers_(helpers) {}
      WordHelpers& word_helpers() override { return helpers_; }
      WordHelpers& helpers_;
    } canvas(words);
    auto* edit = new CommandLineEdit(canvas.scene());
    canvas.widget.layout()->addWidget(edit);
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    const std::function<void()> ends[] = {[&] { QTest::keyClick(edit, Qt::Key_Return); },
                                          [&] { QTest::keyClick(edit, Qt::Key_Escape); },
                                          [&] { QTest::mouseClick(edit, Qt::LeftButton); },
                                          [&] { canvas.view().setFocus(); }, [&] { edit->hide(); }};
    for (const auto& end : ends) {
      edit->setText("");
      edit->setFocus();
      QTest::keyClicks(edit, "re");
      QTRY_COMPARE(words.offered_for, "re");
      edit->edit_by_voice([&] { edit->insertPlainText("ad"); });
      QTRY_COMPARE(words.offered_for, "read");
      end();
      QCOMPARE(words.offered_for, "hidden");
    }
  }

  void typed_text_arrives_as_it_was_typed() {
    const struct {
      QString keys;
      QString text;
    } rows[] = {
        {"+f-f+o-o+r-r", "for"},
        {"+f+o-f+r-o-r", "for"},  // the next key comes before the last is let go
        {"+p+a-p+c-a+k-c-k+ +u- +p-u-p", "pack up"},
        {"+o+f-o-f", "of"},
        {"+A+P-A+I-P-I", "API"},
        {"+a-a+f", "a"},  // which letter it will be is still open
    };
    for (const auto& [keys, text] : rows) {
      Line line;
      type(*line.edit, keys);
      QCOMPARE(line.edit->text(), text);
    }
  }

  void the_pointer_draws_the_letters_that_have_no_key() {
    const struct {
      QString key;
      QPoint way;
      QString letter;
      int milliseconds = 300;
    } rows[] = {{"a", {0, -40}, "b"},     {"f", {0, 40}, "h"}, {"K", {-40, 0}, "N"},
                {"p", {40, 0}, "t"},      {"u", {5, 5}, "u"},  {"o", {40, 0}, "o"},
                {"a", {0, -40}, "a", 120}};  // typed while the pointer moves
    Line line;
    for (const auto& [key, way, letter, milliseconds] : rows) {
      line.point_at({300, 200});
      line.edit->clear();
      const auto send = [&](QEvent::Type change, int time, bool is_repeated = false) {
        QKeyEvent event(change, key[0].toUpper().unicode(), {}, key, is_repeated);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(line.edit, &event);
      };
      send(QEvent::KeyPress, 1000);
      for (int i = 0; i < 15 && key != "o"; ++i) {  // a key that is held repeats itself
        for (const QEvent::Type change : {QEvent::KeyRelease, QEvent::KeyPress})
          send(change, 1000 + i, true);
      }
      line.point_at(QPoint(300, 200) + way);
      send(QEvent::KeyRelease, 1000 + milliseconds);
      QCOMPARE(line.edit->text(), letter);
      QVERIFY(line.canvas.scene().pointer().keypress_pos.isEmpty());
    }
  }

  void a_waiting_letter_stays_in_the_line_that_got_the_key() {
    Line line;
    auto* other = new CommandLineEdit(line.canvas.scene());
    line.canvas.widget.layout()->addWidget(other);
    other->show();
    QVERIFY(QTest::qWaitForWindowActive(&line.canvas.widget));
    line.edit->setFocus();
    type(*line.edit, "+f");
    other->setFocus();
    type(*other, "-f+a");
    QCOMPARE(line.edit->text(), "f");
    QCOMPARE(other->text(), "");
  }  // the canvas closes while a letter waits

  void keys_that_stand_for_others() {
    const struct {
      int key;
      Qt::KeyboardModifiers modifiers;
      QString small_keyboard;
      QString full_keyboard;
    } rows[] = {{Qt::Key_7, {}, "u", "ut7"},
                {Qt::Key_8, {}, "utcopied text", "ut8"},
                {Qt::Key_9, {}, "ut=", "ut9"},
                {Qt::Key_Plus, {}, "ut ", "ut+"},
                {Qt::Key_Enter, Qt::KeypadModifier, "ut_", "ut"},
                {Qt::Key_8, Qt::ControlModifier, "ut", "ut"}};
    QGuiApplication::clipboard()->setText("copied\ntext");
    Line line;
    const QSignalSpy searches(line.edit, &QLineEdit::returnPressed);
    for (const auto& [key, modifiers, small_keyboard, full_keyboard] : rows) {
      for (const bool is_small : {true, false}) {
        line.canvas.host().state.use_small_keyboard_flag = is_small;
        line.edit->setText("ut");
        QTest::keyClick(line.edit, Qt::Key(key), modifiers);
        QCOMPARE(line.edit->text(), is_small ? small_keyboard : full_keyboard);
      }
    }
    QCOMPARE(searches.size(), 1);
  }

  void a_pasted_line_is_its_text() {
    Line line;
    for (const char* copied : {"    return x\n", "return x \r\n", "return x"}) {
      QGuiApplication::clipboard()->setText(copied);
      line.edit->clear();
      line.edit->paste();
      QCOMPARE(text_with_cursor(*line.edit), "return x|");
    }
  }

  void shortcuts_are_left_to_the_window() {
    struct Window : QWidget {
      void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Control) keys += event->key();
      }
      QList<int> keys;
    } window;
    TestCanvas canvas;
    auto* edit = new CommandLineEdit(canvas.scene());
    edit->setParent(&window);
    edit->setText("text");
    for (const Qt::Key key : {Qt::Key_F, Qt::Key_P, Qt::Key_A})
      QTest::keyClick(edit, key, Qt::ControlModifier);
    QCOMPARE(window.keys, (QList<int>{Qt::Key_F, Qt::Key_P}));
    QCOMPARE(edit->selectedText(), "text");
  }

  void a_pressed_line_gets_what_is_spoken() {
    Line line;
    QTest::mouseClick(line.edit, Qt::LeftButton);
    QCOMPARE(line.canvas.host().dictation_target.text_edit_2(), line.edit);
    QCOMPARE(line.canvas.host().dictation_target.text_edit_2_type(), DictationTarget::Command);
  }
};

const AddTest<CommandLineEditTest> add("command_line_edit_test");
#include "command_line_edit_test.moc"
