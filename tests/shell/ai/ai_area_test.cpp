/*
 * Runs the Ai area in a whole window against a played provider and follows a question from typing
 * to the request, the answer, the history and the files on disk. The replies handed to the
 * provider are used in the order of the requests. Where a test has to act between request and
 * answer, the provider starts with a silence; the test waits until the request has arrived and
 * then sends the answer with say(). Results that come later are awaited with the QTRY macros,
 * while plain checks are for what must hold at once.
 */
#include "shell/ai/ai_area.h"

#include <QInputDialog>

#include "assist/played_provider.h"
#include "base/ordered_json.h"
#include "canvas/search/scene_compare.h"
#include "shell/ai_window.h"
#include "test_registry.h"

namespace {

// Wraps the text in the nesting the client has to unpack, for "One." this is
// {"candidates":[{"content":{"parts":[{"text":"One."}]}}]}, and sends it with status 200.
QByteArray answer_of_gemini(const QString& text) {
  const JsonObject part{{"text", text}};
  const JsonObject content{{"parts", JsonArray{part}}};
  const JsonObject candidate{{"content", content}};
  return PlayedProvider::reply(
      200, json_text(JsonObject{{"candidates", JsonArray{candidate}}}).toUtf8());
}

// A window in which a model can be chosen and asked.
struct AskingWindow : AiWindow {
  // The address file gets one line for gemini and one for grok, both with the address of the same
  // provider, so that a test can switch between models and still see each request in one place.
  explicit AskingWindow(const PlayedProvider& provider)
      : AiWindow("ai_addresses.txt", "gemini " + provider.address().toUtf8() + "\ngrok " +
                                         provider.address().toUtf8()) {}

  // The answer comes while he writes.
  void ask_and_write_on(const PlayedProvider& provider, const QString& answer) const {
    choose_model("gemini-2.5-pro", "K");
    show_area();
    ask("Why?");
    write(" And how?");
    // The request must have arrived before say(), since the answer belongs to a question that is
    // already open. By then " And how?" has been written behind it, so the answer is announced by
    // a note and doesn't replace the text.
    QTRY_COMPARE(provider.requests().size(), 1);
    provider.say(answer_of_gemini(answer));
    QTRY_VERIFY(note());
  }
};

}  // namespace

class AiAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void asks_a_model_and_leads_through_the_answers() {
    const PlayedProvider provider({answer_of_gemini("One."), answer_of_gemini("Two.")});
    AskingWindow window(provider);
    // The line break inside the key stands for one that was pasted along: the request must carry
    // K-123 in one piece.
    window.choose_model("gemini-2.5-pro", "K-1\n23");
    window.show_area();
    QVERIFY(!window.is_enabled("Left"));
    window.ask("First?");
    QTRY_COMPARE(window.text(), "First?\n\nAi answer:\nOne.");
    QVERIFY(provider.requests()[0].contains("key=K-123"));
    QVERIFY(window.is_enabled("Ask Ai"));

    window.ask("Second?");
    const QString talk = "First?\n\nAi answer:\nOne.\n\nMy question:\nSecond?\n\nAi answer:\nTwo.";
    QTRY_COMPARE(window.text(), talk);
    // The raw string looks for a backslash followed by n, which is how JSON writes a line break.
    // It proves that the second request carries the first answer along with the new question.
    QVERIFY(provider.requests()[1].contains(R"(One.\n\nMy question:\nSecond?)"));
    // The newest text is shown, so there is something to go back to and nothing ahead.
    QVERIFY(window.is_enabled("Left") && !window.is_enabled("Right"));
    window.press("Left");
    QCOMPARE(window.text(), "First?\n\nAi answer:\nOne.");
    QVERIFY(window.is_enabled("Right"));
    window.press("Right");
    QCOMPARE(window.text(), talk);

    window.press("Clear");
    QCOMPARE(window.text(), "");
    window.press("Left");  // nothing is lost
    QCOMPARE(window.text(), talk);
  }

  void keeps_the_question_when_there_is_no_answer() {
    // One reply for each request: the first question fails, "Ask again" gets the answer, and the
    // last question fails so that Clear has a note to remove.
    const PlayedProvider provider({PlayedProvider::reply(401, "{}"), answer_of_gemini("Yes."),
                                   PlayedProvider::reply(401, "{}")});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "wrong");
    window.show_area();
    window.ask("Why?");
    QTRY_VERIFY(window.note());
    QCOMPARE(window.text(), "Why?");
    window.press("Ask again");
    QTRY_COMPARE(window.text(), "Why?\n\nAi answer:\nYes.");
    QTRY_VERIFY(!window.note());

    window.ask("And how?");
    QTRY_VERIFY(window.note());
    window.press("Clear");
    QTRY_VERIFY(!window.note());
  }

  void what_takes_room_leaves_the_question_in_sight() {
    // An answer of 61 lines fills more than the view is likely to show, and the failing second
    // question adds a note that takes room as well. The last line, which holds the question, must
    // still be scrolled into sight.
    const PlayedProvider provider({answer_of_gemini(QString("Yes.\n").repeated(60) + "No."),
                                   PlayedProvider::reply(401, "{}")});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "K");
    window.show_area();
    window.ask("Why?");
    QTRY_VERIFY(window.text().endsWith("No."));
    window.ask("And how?");
    QTRY_VERIFY(window.note());
    const LinePtr question = window.area().document().item_line_list_as_codelineno().last();
    QTRY_VERIFY(window.area().first_canvas_view()->is_item_visible(*question));
  }

  void leaves_whoever_writes_there_alone_data() {
    // Both buttons lead from the text being written to the late answer, and each row expects the
    // same texts afterwards.
    QTest::addColumn<QString>("button");
    QTest::newRow("the answer is asked for") << "Show";
    QTest::newRow("it is in the history") << "Left";
  }
  void leaves_whoever_writes_there_alone() {
    const PlayedProvider provider({PlayedProvider::silence()});
    AskingWindow window(provider);
    window.ask_and_write_on(provider, "Late.");
    // The keys go to whatever has the focus. They end up behind the draft only if the arrival of
    // the note has left the focus and the cursor where they were.
    QTest::keyClicks(window.window->focusWidget(), " x");
    QCOMPARE(window.text(), "Why? And how? x");
    QFETCH(QString, button);
    window.press(button);
    QCOMPARE(window.text(), "Why?\n\nAi answer:\nLate.");
    // The draft was kept when the answer was shown, and it lies to the right of it as the newer
    // text.
    window.press("Right");
    QCOMPARE(window.text(), "Why? And how? x");
  }

  void compares_the_code_of_an_answer_when_asked_to() {
    // Matches boats.py except for the last line, which returns 1 there.
    const QString code = "class Boat:\n    def sail(self):\n        return 2";
    const PlayedProvider provider({answer_of_gemini("So:\n```python\n" + code + "\n```"),
                                   answer_of_gemini("No code:\n```bash\nls\n```")});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "K");
    window.show_area();
    window.ask("Better?");
    QTRY_VERIFY(window.note());
    // No file is open yet, so there is nothing to compare with and the note has to stay for later.
    window.press("Compare");  // with what?
    QVERIFY(!window.note()->isHidden());

    window.open("boats.py");
    window.type("x", 3);
    CanvasScene& boats = *window.view()->canvas_scene();
    // Once boats.py is open and has been typed in, the note's tooltip names it as the file to
    // compare with.
    QVERIFY(window.note()->toolTip().contains("boats.py"));
    window.press("Compare");
    QTRY_VERIFY(!window.note());
    QCOMPARE(boats.compare().diff_lines().size(), 1);
    QCOMPARE(boats.compare().diff_lines()[0].new_lines, QStringList{"        return 2"});

    // This answer has a block too, but in bash. It must neither bring up a note nor replace the
    // code that was taken from the answer before.
    window.ask("And now?");
    QTRY_VERIFY(window.text().contains("No code"));
    QVERIFY(!window.note());
    QCOMPARE(boats.main_window().new_code_from_ai(), code);
  }

  void offers_code_to_whoever_types_elsewhere() {
    const PlayedProvider provider({PlayedProvider::silence()});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "K");
    window.open("boats.py");
    window.show_area();
    window.ask("Why?");
    QTRY_COMPARE(provider.requests().size(), 1);
    // The typing below needs an active window with the focus in the code, as it is for a user who
    // went on working there.
    window.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(window.window.get()));
    window.type("x", 3);
    provider.say(answer_of_gemini("```python\na\n```"));
    QTRY_VERIFY(window.is_enabled("Compare"));
    // Offering the comparison must not take the focus: x was typed before the answer and yz after
    // it, and together they have to give "return 1xyz".
    QTest::keyClicks(window.window->focusWidget(), "yz");
    // The qualified call reads the code; plain text() on this window gives the text of the Ai
    // area.
    QVERIFY(window.TestWindow::text().contains("return 1xyz"));
  }

  void offers_code_when_the_answer_is_in_sight() {
    const PlayedProvider provider({PlayedProvider::silence()});
    AskingWindow window(provider);
    window.ask_and_write_on(provider, "```python\na\n```");
    // The draft is still shown and the code of the answer isn't, so there is nothing to compare
    // until "Show" brings the answer up.
    QVERIFY(!window.is_enabled("Compare"));
    window.press("Show");
    QTRY_VERIFY(window.is_enabled("Compare"));
    window.press("Clear");
    QTRY_VERIFY(!window.note());
  }

  void model_and_keys_are_there_after_a_restart() {
    const PlayedProvider provider({answer_of_gemini("Yes.")});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "K-1");
    // The second key must not push out the first. After the restart the gemini model is chosen
    // without a key, and the request has to carry K-1, not K-2.
    window.choose_model("grok-3-latest", "K-2");
    window.restart();
    window.choose_model("gemini-2.5-pro", {});  // with the key that is stored
    window.show_area();
    window.ask("Why?");
    QTRY_COMPARE(window.text(), "Why?\n\nAi answer:\nYes.");
    QVERIFY(provider.requests()[0].contains("key=K-1"));
  }

  void puts_questions_together() {
    const PlayedProvider provider({answer_of_gemini("Yes.")});
    AskingWindow window(provider);
    window.open("boats.py");
    window.type({}, 3);
    window.show_area();
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_F6);
    // The second round clears text that is there, the first an empty area. In both the focus must
    // be back in a place that takes typing, with input methods enabled.
    for (const QString text : {"Why?", "See:"}) {
      window.press("Clear");
      QVERIFY(QApplication::focusWidget()->testAttribute(Qt::WA_InputMethodEnabled));
      QTest::keyClicks(QApplication::focusWidget(), text);
      QCOMPARE(window.text(), text);
    }
    auto* bar = window.window->findChild<AiAreaBottomBar*>();
    emit bar->prompt_chosen(AiAreaBottomBar::Entry::Structure, {});
    emit bar->prompt_chosen(AiAreaBottomBar::Entry::Prompt, "Explain\nthis");
    // Each part begins on a line of its own: the typed "See:", the three lines of the class, then
    // the prompt with its own line break kept.
    const QString question =
        "See:\nclass Boat:\n    def sail(self):\n        return 1\nExplain\nthis";
    QCOMPARE(window.text(), question);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_F6);
    // After the second F6, Return opens a dialog that holds the whole question, with a line break
    // at its end.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QTRY_VERIFY(window.dialog());
    QCOMPARE(window.dialog()->findChild<QTextEdit*>()->toPlainText(), question + '\n');
  }

  void saves_the_text_and_opens_it_again() {
    const PlayedProvider provider;
    AskingWindow window(provider);
    window.show_area();
    // The two spaces before "Yes." have to survive saving and opening.
    const QString talk = "Why?\n\nAi answer:\n  Yes.";
    add_lines_for_ai_scene(window.area(), talk);
    // "talk" gets the ending .txt. ".txt" has no name before the ending, so the file is named
    // after the question, without its question mark. "talk.txt" is taken by then, so the third
    // file becomes talk.txt_1.txt and the first stays as it is.
    for (const QString name : {"talk", ".txt", "talk.txt"}) {
      window.press("Save");
      auto* dialog = window.window->findChild<QInputDialog*>();
      dialog->setTextValue(name);
      dialog->accept();
      // The old dialog has to be gone, or findChild() could return it in the next round.
      QTRY_VERIFY(!window.window->findChild<QInputDialog*>());
    }
    const QDir folder(window.path("ask_ai_history"));
    // Hidden files are listed too, because a file named just ".txt" would otherwise go unnoticed
    // on systems that hide such names.
    QTRY_COMPARE(folder.entryList(QDir::Files | QDir::Hidden),
                 QStringList({" Why.txt", "talk.txt", "talk.txt_1.txt"}));
    window.press("Clear");
    QVERIFY(window.drop("ask_ai_history/talk.txt"));
    QTRY_COMPARE(window.text(), talk);
  }

  void a_text_file_is_written_when_saved_and_left_only_after_a_question() {
    const PlayedProvider provider({PlayedProvider::silence()});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "K");
    const QString notes = window.path("notes.md");
    // The area shows the tab as four spaces and the line ends as plain breaks. Saving must bring
    // back the tab, both \r\n and the missing break at the end, and change nothing but the typed
    // character.
    QVERIFY(write_file(notes, "# Tides\r\n\tlow\r\nhigh"));
    QVERIFY(write_file(window.path("other.csv"), "1,2\n"));
    window.restart();
    window.show_area();
    window.click("notes.md");
    QTRY_COMPARE(window.text(), "# Tides\n    low\nhigh");
    window.write("!");
    QTest::keyClick(window.window->focusWidget(), Qt::Key_S, Qt::ControlModifier);
    QTRY_COMPARE(*read_file(notes), "# Tides!\r\n\tlow\r\nhigh");

    window.ask("Why?");  // the area shows it
    QTRY_COMPARE(provider.requests().size(), 1);
    // The question is put below the text of the file, and this text is a conversation from then
    // on: opening notes.md again shows it without "Why?".
    QTRY_COMPARE(window.text(), "# Tides!\n    low\nhigh\nWhy?");
    window.click("notes.md");
    QTRY_COMPARE(window.text(), "# Tides!\n    low\nhigh");
    window.write("?");
    // Even with the focus out of the area, the answer may not take the place of a file with
    // unsaved changes; a note announces it.
    window.window->setFocus();
    provider.say(answer_of_gemini("Late."));
    QTRY_VERIFY(window.note());
    QVERIFY(window.text().startsWith("# Tides!?"));

    // Each way out of the changed file must bring up the same question, and the file on disk must
    // be untouched as long as it isn't answered.
    const auto leave = [&](const QString& answer) {
      QTRY_VERIFY(window.question().contains("notes.md hasn't been saved"));
      QCOMPARE(*read_file(notes), "# Tides!\r\n\tlow\r\nhigh");
      window.answer(answer);
      QTRY_VERIFY(!window.box());
    };
    window.press("Show");
    leave("Cancel");
    window.press("Clear");
    leave("Cancel");
    // close() returns false at once and leaves the question open, so it is answered only
    // afterwards.
    QVERIFY(!window.window->close());
    leave("Cancel");
    QVERIFY(!window.window->close());
    window.box()->close();  // is no answer
    QTRY_VERIFY(!window.box());
    QCOMPARE(*read_file(notes), "# Tides!\r\n\tlow\r\nhigh");
    QVERIFY(window.text().startsWith("# Tides!?"));
    // "Yes" writes notes.md first and then goes on to the file that was clicked.
    window.click("other.csv");
    leave("&Yes");
    QTRY_COMPARE(window.text(), "1,2");
    QCOMPARE(*read_file(notes), "# Tides!?\r\n\tlow\r\nhigh");
    window.press("Left");
    QVERIFY(window.text().endsWith("Late."));  // what is on disk is no conversation

    window.click("other.csv");
    QTRY_COMPARE(window.text(), "1,2");
    auto* bar = window.window->findChild<AiAreaBottomBar*>();
    emit bar->prompt_chosen(AiAreaBottomBar::Entry::Prompt, "Why?");
    QCOMPARE(window.text(), "1,2\nWhy?");
    QVERIFY(window.area().pyfile_path.isEmpty());  // or Ctrl+S would write it there
    window.click("other.csv");
    QTRY_COMPARE(window.text(), "1,2");

    window.write(",3");
    // "No" lets the window close without asking twice, and the added ",3" never reaches the disk.
    QVERIFY(!window.window->close());
    window.answer("&No");
    QVERIFY(!window.window->isVisible());
    QCOMPARE(*read_file(window.path("other.csv")), "1,2\n");
  }

  void a_text_file_follows_what_happens_on_disk() {
    const PlayedProvider provider;
    AskingWindow window(provider);
    QVERIFY(write_file(window.path("notes.md"), "# Tides\nhigh"));
    window.restart();
    window.show_area();
    window.click("notes.md");
    QTRY_COMPARE(window.text(), "# Tides\nhigh");
    window.choose("notes.md", "rename 26");
    auto* dialog = window.window->findChild<QInputDialog*>();
    dialog->setTextValue("seas.md");
    dialog->accept();
    const QString seas = window.path("seas.md");
    // The path has to follow the renaming, or the next save would go to the old name.
    QTRY_COMPARE(window.area().pyfile_path, seas);
    // Nothing is unsaved at this point, so the new content on disk is simply shown.
    QVERIFY(write_file(seas, "# Seas\nhigh\nlow"));
    QTRY_COMPARE(window.text(), "# Seas\nhigh\nlow");

    window.write("!");
    // Now both sides have changed. Saving must not overwrite either of them: a note appears, the
    // area keeps its text and the file keeps "other".
    QVERIFY(write_file(seas, "other"));
    QTest::keyClick(window.window->focusWidget(), Qt::Key_S, Qt::ControlModifier);
    QTRY_VERIFY(window.note());
    QCOMPARE(window.text(), "# Seas!\nhigh\nlow");
    QCOMPARE(*read_file(seas), "other");
  }

  void stays_as_wide_as_the_user_has_made_it() {
    const PlayedProvider provider;
    AskingWindow window(provider);
    // Wide enough for the dock to grow to 700 beside the rest of the window.
    window.window->resize(1600, 800);
    QCoreApplication::processEvents();
    window.show_area();
    auto* dock = window.window->findChild<QDockWidget*>("AiArea");
    QTRY_COMPARE(dock->width(), 520);
    window.window->resizeDocks({dock}, {700}, Qt::Horizontal);
    QTRY_COMPARE(dock->width(), 700);
    // Closing and showing the dock again must bring back the user's 700, not the 520 it starts
    // with.
    dock->close();
    window.show_area();
    QTRY_COMPARE(dock->width(), 700);
  }

  void a_question_that_was_not_asked_is_there_after_a_restart_data() {
    QTest::addColumn<QString>("text_file");
    // An empty name skips the step with the file, so the draft is still shown when the window
    // closes. In the other row a dropped file has taken its place before that.
    QTest::newRow("the area shows it") << "";
    QTest::newRow("the area shows a file since") << "notes.txt";
  }
  void a_question_that_was_not_asked_is_there_after_a_restart() {
    const PlayedProvider provider;
    AskingWindow window(provider);
    window.show_area();
    window.write("Why?");
    QFETCH(QString, text_file);
    if (!text_file.isEmpty()) {
      QVERIFY(write_file(window.path(text_file), "low\n"));
      QVERIFY(window.drop(text_file));
      QTRY_COMPARE(window.text(), "low");
    }
    window.window->close();
    // Neither of these starts shows the area. A session that never shows the draft must not lose
    // it when it closes.
    for (int start = 0; start < 2; ++start) {  // whether the area was shown or not
      window.restart();
      window.window->close();
    }
    window.restart();
    window.show_area();
    QTRY_VERIFY(window.is_enabled("Left"));
    window.press("Left");
    QCOMPARE(window.text(), "Why?");
  }

  void closes_at_once_during_a_question() {
    const PlayedProvider provider({PlayedProvider::silence()});
    AskingWindow window(provider);
    window.choose_model("gemini-2.5-pro", "K");
    window.show_area();
    window.ask("Why?");
    QTRY_COMPARE(provider.requests().size(), 1);
    window.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(window.window.get()));
    window.area().first_canvas_view()->setFocus();
    // Something written after the question was sent, so that the window closes with both an open
    // request and a draft.
    QTest::keyClicks(window.window->focusWidget(), "x");
    QElapsedTimer timer;
    timer.start();
    window.window->close();
    // Destroying the window belongs to the measured time, since a wait for the open request could
    // also sit in a destructor. The provider never answers, so any such wait would show here.
    window.window.reset();
    QVERIFY(timer.elapsed() < 2000);
  }
};

// The moc file is included below because the class with Q_OBJECT is defined in this source file
// and not in a header.
const AddTest<AiAreaTest> add("ai_area_test");
#include "ai_area_test.moc"
