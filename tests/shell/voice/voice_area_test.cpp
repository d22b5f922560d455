#include "shell/voice/voice_area.h"

#include "assist/questions/answer_wait.h"
#include "canvas/completion/voice_word_list_popup.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/search/scene_words.h"
#include "run/debugger/debugger_panel.h"
#include "shell/look/main_menu_bar.h"
#include "shell/spoken_program.h"
#include "shell/spoken_window.h"
#include "test_registry.h"
#include "voice/fields/cursor_marks.h"
#include "voice/fields/voice_line_edit.h"
#include "voice/offers/candidate_word_bar.h"

namespace {

const char boats[] =
    "class Boat:\n"
    "    def __init__(self, name):\n"
    "        self.name = name\n"
    "        self.nameplate = self.name\n"
    "x = \n";
constexpr int last_line = 5;

// Somebody speaks while the file above is open.
struct Speech : SpokenProgram {
  Speech() : SpokenProgram({{"boats.py", boats}, {"other.py", "1\n"}}, "boats.py") {}

  // A button on the bar or in the popup.
  void click_word(const QWidget* widget, const QString& word) const {
    QTRY_VERIFY(button(widget, word));
    QTest::mouseClick(button(widget, word), Qt::LeftButton);
  }
  const QWidget* bar() const { return window->findChild<CandidateWordBar*>(); }
  const QWidget* popup() const { return window->findChild<VoiceWordListPopup*>(); }
  // That the bar and the popup show.
  QList<QPushButton*> buttons() const {
    QList<QPushButton*> all;
    for (const QWidget* widget : {bar(), popup()})
      if (widget) all += widget->findChildren<QPushButton*>();
    all.removeIf([](const QPushButton* button) { return !button->isVisible(); });
    return all;
  }

 private:
  static QPushButton* button(const QWidget* widget, const QString& word) {
    if (widget && widget->isVisible())
      for (QPushButton* each : widget->findChildren<QPushButton*>())
        if (each->isVisible() && each->text() == word) return each;
    return nullptr;
  }
};

// Somebody who types, clicks and goes back and forth in two files while words come in. Blanks don't
// count, as new lines are indented.
class Hands {
 public:
  Hands(Speech& speech, quint32 seed) : speech_(speech), random_(seed) {}

  // What went wrong, or nothing.
  QString act() {
    if (random_.bounded(4) == 0) say();
    const Place before = place();
    const QString done = random_.bounded(3) ? type(before) : go_elsewhere(before);
    return done.isEmpty() && random_.bounded(2) ? listen() : done;
  }
  // All that has changed is that the next words stand at the cursor, with what separates them.
  QString listen() {
    const Place old = place();
    QCoreApplication::processEvents();
    const Place now = place();
    QString fresh = now.before;
    if (old.has_cursor && now.behind == old.behind && fresh.startsWith(old.before)) {
      fresh.remove(0, old.before.size());
      while (!fresh.isEmpty() && !to_come.isEmpty()) {
        const qsizetype separator = fresh.indexOf(to_come.first());
        if (separator < 0 || separator > 2) break;
        fresh.remove(0, separator + to_come.takeFirst().size());
      }
      if (fresh.isEmpty()) return {};
    }
    return changed("listening to " + to_come.join(' '), old);
  }

  QStringList to_come;  // words that were said

 private:
  // The text before and behind the cursor.
  struct Place {
    QString before, behind;
    bool has_cursor;
    QString text() const { return before + behind; }
  };
  static QString without_blanks(QString text) { return text.remove(' '); }
  Place place() const {
    const CanvasScene& scene = *speech_.view()->canvas_scene();
    const auto cursor = scene.edit().text_cursor();
    if (!cursor) return {without_blanks(speech_.text()), {}, false};
    const QStringList lines = speech_.text().split('\n');
    const int number = std::max(cursor->line->codelineno_with_comment(), 1);
    const qsizetype index = cursor->index + cursor->line->white_space().size();
    const QString line = lines[number - 1];
    const QStringList above = lines.first(number - 1) + QStringList(line.first(index));
    const QStringList below = QStringList(line.sliced(index)) + lines.sliced(number);
    return {without_blanks(above.join('\n')), without_blanks(below.join('\n')), true};
  }

  QString changed(const QString& by, const Place& before) const {
    const Place now = place();
    return by + " made of\n" + before.before + '|' + before.behind + "\nthis:\n" + now.before +
           '|' + now.behind;
  }

  void click_somewhere() {
    QTabBar& tabs = speech_.tabs();
    QWidget& canvas = *speech_.view()->viewport();
    const int tab = random_.bounded(10);
    if (tab < tabs.count())
      QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(tab).center());
    else
      QTest::mouseClick(&canvas, Qt::LeftButton, {},
                        {random_.bounded(canvas.width()), random_.bounded(canvas.height())});
  }
  // On the bar or in the popup, which change nothing but the line in edit.
  QString click_button(const Place& before) {
    const QList<QPushButton*> buttons = speech_.buttons();
    if (buttons.isEmpty()) return {};
    QTest::mouseClick(buttons[random_.bounded(int(buttons.size()))], Qt::LeftButton);
    const auto other_lines = [](const Place& place) {
      return place.before.section('\n', 0, -2) + '|' + place.behind.section('\n', 1);
    };
    return other_lines(place()) == other_lines(before) ? "" : changed("a button", before);
  }

  // Keys that a window gets let words come in, too.
  void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const {
    QTest::keyClick(speech_.window->focusWidget(), key, modifiers);
  }

  void say() {
    static const QStringList words{"ALPHA", "BRAVO", "CHARLIE", "DELTA", "ECHO"};
    const QString word = words[random_.bounded(words.size())];
    speech_.pipe.write(word.toUtf8() + '\n');
    to_come += word;
  }
  QString type(const Place& before) {
    const QChar letter('a' + random_.bounded(26));
    press(Qt::Key(letter.toUpper().unicode()));
    const Place now = place();
    if (now.before == before.before + letter && now.behind == before.behind) return {};
    return changed("typing " + QString(letter), before);
  }
  QString go_elsewhere(const Place& before) {
    static constexpr Qt::Key keys[] = {Qt::Key_Left, Qt::Key_Right, Qt::Key_Up,
                                       Qt::Key_Down, Qt::Key_Home,  Qt::Key_End};
    switch (random_.bounded(8)) {
      case 0:
        press(Qt::Key_Return);
        return place().text() == before.before + '\n' + before.behind ? ""
                                                                      : changed("Return", before);
      case 1:
        press(random_.bounded(2) ? Qt::Key_Backspace : Qt::Key_Delete);
        return {};
      case 2:
        press(Qt::Key_Z, Qt::ControlModifier);
        if (place().text() == before.text()) return {};  // there was nothing to undo
        press(Qt::Key_Z, Qt::ControlModifier | Qt::ShiftModifier);
        return place().text() == before.text() ? "" : changed("undo and redo", before);
      case 3:
        press(Qt::Key_Z, Qt::ControlModifier);
        return {};
      case 4:
        return click_button(before);
      case 5:
        click_somewhere();
        if (!place().has_cursor) speech_.go_to(1 + random_.bounded(speech_.text().count('\n')));
        return {};
      default:
        press(keys[random_.bounded(int(std::size(keys)))]);
        return place().text() == before.text() ? "" : changed("moving", before);
    }
  }

  Speech& speech_;
  QRandomGenerator random_;
};

}  // namespace

// From the recogniser's pipe to text, file and screen.
class VoiceAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    qputenv("PATH", "/usr/bin:" + qgetenv("PATH"));  // others may be without the debug server
  }

  void a_spoken_word_goes_into_the_line_in_edit_and_the_file() {
    Speech speech;
    speech.begin();
    speech.go_to(last_line);
    speech.say("self name");
    QCOMPARE(speech.line(last_line), "x = self.name");
    QTRY_VERIFY(read_file(speech.path("boats.py"))->endsWith("x = self.name\n"));
    QTRY_VERIFY(speech.bar());
    speech.click_word(speech.bar(), "self");
    QCOMPARE(speech.line(last_line), "x = Self.name");
    speech.click_word(speech.bar(), "_");
    QCOMPARE(speech.line(last_line), "x = Self_name");
    QTest::keyClicks(speech.window->focusWidget(), "s");  // no click has taken the keyboard
    for (const char* text :
         {"x = Self_name", "x = Self.name", "x = self.name", "x = self", "x = "}) {
      speech.press(Qt::Key_Z, Qt::ControlModifier);
      QCOMPARE(speech.line(last_line), text);
    }
  }

  void words_fit_into_text_that_is_there() {
    Speech speech;
    speech.begin();
    speech.go_to(3);
    speech.press(Qt::Key_Home);
    speech.say("if not");
    QCOMPARE(speech.line(3), "        if not self.name = name");
    speech.press(Qt::Key_Z, Qt::ControlModifier);
    speech.say("x =");
    QCOMPARE(speech.line(3), "        if x = self.name = name");
    speech.press(Qt::Key_Home, Qt::ShiftModifier);
    speech.say("x");
    QCOMPARE(speech.line(3), "        x self.name = name");
    speech.press(Qt::Key_Down, Qt::ShiftModifier);  // marks two lines
    speech.say("print");
    QCOMPARE(speech.text().count('\n'), QString(boats).count('\n') - 1);
  }

  void words_go_where_the_user_works() {
    Speech speech;
    speech.begin();
    CanvasHost& host = speech.view()->canvas_scene()->main_window();
    speech.go_to(last_line);
    speech.press(Qt::Key_F, Qt::ControlModifier);
    speech.say("self name");
    const QList<CommandLineEdit*> lines =
        speech.window->findChild<SceneSearchBar*>()->findChildren<CommandLineEdit*>();
    QCOMPARE(lines[0]->text(), "self.name");
    speech.press(Qt::Key_Tab);
    speech.say("title");
    QCOMPARE(lines[1]->text(), "title");
    auto* field = speech.pane()->findChild<VoiceLineEdit*>();
    QTest::mouseClick(field->viewport(), Qt::LeftButton);
    speech.say("name");
    QCOMPARE(field->toPlainText(), "name");
    QTRY_VERIFY(speech.bar()->isVisible());
    host.word_helpers().show_buquan_for_text_edit_2(*field, {"1", "2", "3", "4", "5", "6", "7"});
    QVERIFY(speech.popup()->isVisible());
    const auto place = [](const QWidget& widget) {
      return QRect(widget.mapToGlobal(QPoint()), widget.size());
    };
    QVERIFY(!place(*speech.popup()).intersects(place(*speech.bar())));
    speech.click("other.py");
    QTRY_COMPARE(speech.text(), "1\n");
    speech.go_to(1);
    speech.say("name");
    QCOMPARE(speech.text(), "1 name\n");
    QTRY_VERIFY(speech.bar()->isVisible());
    speech.click("boats.py");  // where the cursor still is
    QTRY_VERIFY(speech.text().startsWith("class"));
    QVERIFY(!speech.bar()->isVisible());
    const CanvasScene& scene = *speech.view()->canvas_scene();
    QVERIFY(host.voice_input().voice_choose_lines_list().contains(
        scene.document().get_item_line_by_lineno_in_pyfile(last_line)));
    speech.say("name");
    QCOMPARE(speech.line(last_line), "x = name");
    QCOMPARE(field->toPlainText(), "name");
    // Shown while a button or menu has the keyboard.
    QCOMPARE(scene.edit().now_cursor_info->index, scene.edit().text_cursor()->index);
  }

  void delete_takes_what_is_between_two_marks() {
    Speech speech;
    speech.begin();
    auto* marks = speech.pane()->findChild<CursorMarks*>();
    speech.go_to(3);
    QTest::mouseClick(marks, Qt::LeftButton);
    speech.say("#73");
    QTest::mouseClick(marks, Qt::LeftButton);
    speech.say("删除");
    QCOMPARE(speech.line(3), "        self.name");
    speech.say("删除");  // without marks the line
    QCOMPARE(speech.line(3), "        self.nameplate = self.name");
  }

  void the_hint_knows_whether_words_have_a_place() {
    Speech speech;
    speech.begin();
    const auto words_are_welcome = [&speech] {
      return speech.hint().contains("words for the line");
    };
    speech.go_to(last_line);
    QTRY_VERIFY(words_are_welcome());
    speech.view()->canvas_scene()->edit().leave();
    QTRY_VERIFY(!words_are_welcome());
    speech.click("other.py");
    QTRY_VERIFY(words_are_welcome());  // with the text cursor in its first line
    speech.press(Qt::Key_F, Qt::ControlModifier);
    QTRY_VERIFY(speech.hint().contains("what to look for"));
  }

  void nothing_is_written_where_nobody_would_see_it() {
    Speech speech;
    speech.pipe.open(QFile::WriteOnly | QFile::Unbuffered);
    speech.go_to(last_line);
    speech.pipe.write("early\nready@@**\n");
    QTRY_VERIFY(speech.pane());
    const auto say_elsewhere = [&speech](QWidget& front) {
      front.show();
      front.activateWindow();
      QVERIFY(QTest::qWaitForWindowActive(&front));
      speech.say("late");
      front.hide();
      speech.window->activateWindow();
      QVERIFY(QTest::qWaitForWindowActive(speech.window.get()));
    };
    QLineEdit other_window;
    say_elsewhere(other_window);
    speech.view()->canvas_scene()->edit().leave();
    speech.say("lost");
    QCOMPARE(speech.text(), QString(boats));
    speech.go_to(last_line);
    speech.say("name");
    QCOMPARE(speech.line(last_line), "x = name");
  }

  void edits_of_marked_text_come_back_with_the_window() {
    Speech speech;
    speech.begin();
    speech.go_to(last_line);
    speech.press(Qt::Key_Home, Qt::ShiftModifier);
    QTRY_VERIFY(speech.popup() && speech.popup()->isVisible());
    QLineEdit other_window;
    other_window.show();
    QVERIFY(QTest::qWaitForWindowActive(&other_window));
    QTRY_VERIFY(!speech.popup()->isVisible());
    other_window.hide();
    speech.window->activateWindow();
    QTRY_VERIFY(speech.popup()->isVisible());
  }

  void spelled_letters_become_words() {
    Speech speech;
    speech.begin();
    speech.go_to(last_line);
    speech.press(Qt::Key_Alt);
    QTRY_VERIFY(speech.hint().contains("letters"));
    speech.say("n a");
    QCOMPARE(speech.line(last_line), "x = na");
    QTRY_VERIFY(speech.bar());
    speech.click_word(speech.bar(), "nameplate");
    QCOMPARE(speech.line(last_line), "x = nameplate");
    QTest::keyPress(speech.window->windowHandle(), Qt::Key_Alt, Qt::AltModifier);
    speech.say("name");
    QTest::keyRelease(speech.window->windowHandle(), Qt::Key_Alt);
    QCOMPARE(speech.line(last_line), "x = nameplate name");
    speech.say("n a");
    QCOMPARE(speech.line(last_line), "x = nameplate name na");
    for (int i = 0; i < 4; ++i) speech.press(Qt::Key_Z, Qt::ControlModifier);
    QCOMPARE(speech.line(last_line), "x = na");
  }

  void who_types_gets_words_without_any_voice() {
    Speech speech;
    speech.go_to(last_line);
    QTRY_VERIFY(!speech.view()->canvas_scene()->words().complete_counter_zuheci.isEmpty());
    QTest::keyClicks(speech.window->focusWidget(), "name");
    QTRY_VERIFY(speech.popup());
    speech.click_word(speech.popup(), "nameplate");
    QTest::keyClicks(speech.window->focusWidget(), "+");
    QCOMPARE(speech.line(last_line), "x = nameplate+");
    QVERIFY(!speech.pane() && !speech.bar());
  }

  void nothing_is_lost_while_somebody_types_and_speaks() {
    Speech speech;
    speech.begin();
    speech.click("other.py");
    QTRY_COMPARE(speech.text(), "1\n");
    Hands hands(speech, qEnvironmentVariableIntValue("SEED"));
    for (int i = 0; i < 1000; ++i)
      if (const QString fault = i < 500 ? hands.act() : hands.listen(); !fault.isEmpty())
        QFAIL(qPrintable(fault));
    QCOMPARE(hands.to_come, QStringList());
    for (const char* name : {"boats.py", "other.py"}) {
      speech.click(name);
      QTRY_COMPARE(speech.tabs().tabText(speech.tabs().currentIndex()), name);
      QTRY_COMPARE(speech.text().toUtf8(), *read_file(speech.path(name)));
    }
  }

  void whatever_goes_while_words_come_in_takes_nothing_along() {
    using Act = std::function<void(Speech&)>;
    const std::pair<const char*, Act> acts[] = {
        {"another program changes the file",
         [](Speech& speech) {
           QVERIFY(write_file(speech.path("boats.py"), "y = 1\n"));
           speech.view()->canvas_scene()->saving().look();
         }},
        {"another program deletes the file",
         [](Speech& speech) {
           QVERIFY(QFile::remove(speech.path("boats.py")));
           speech.view()->canvas_scene()->saving().look();
         }},
        {"the canvas is read again",
         [](Speech& speech) {
           speech.view()->canvas_scene()->create_canvas_scene_content_from_py("y = 1\n");
         }},
        {"the line joins the one above",
         [](Speech& speech) {
           speech.press(Qt::Key_Home);
           speech.press(Qt::Key_Backspace);
         }},
        {"the line is taken back",
         [](Speech& speech) {
           for (int i = 0; i < 9; ++i) speech.press(Qt::Key_Z, Qt::ControlModifier);
         }},
        {"the tab is closed", [](Speech& speech) { emit speech.tabs().tabCloseRequested(0); }},
        {"the file is thrown away", [](Speech& speech) { speech.choose("boats.py", "delete 25"); }},
        {"the search line closes",
         [](Speech& speech) {
           speech.press(Qt::Key_F, Qt::ControlModifier);
           speech.pipe.write("GOLF\nHOTEL\n");
           QTest::qWait(20);
           speech.press(Qt::Key_Escape);
         }},
    };
    for (const auto& [name, act] : acts) {
      Speech speech;
      speech.begin();
      speech.go_to(last_line);
      speech.press(Qt::Key_Return);
      speech.say("ALPHA BRAVO");
      QTRY_VERIFY(speech.bar() && speech.bar()->isVisible());
      speech.press(Qt::Key_Space);
      speech.press(Qt::Key_S);
      QTRY_VERIFY(speech.popup() && speech.popup()->isVisible());
      const QList<QPushButton*> shown = speech.buttons();
      const QList<QPointer<QPushButton>> buttons(shown.begin(), shown.end());
      speech.pipe.write("CHARLIE\nDELTA\n");
      act(speech);
      for (const QPointer<QPushButton>& button : buttons) {
        if (button && button->isVisible()) QTest::mouseClick(button, Qt::LeftButton);
        QCoreApplication::processEvents();
      }
      // Where words go, letters go.
      const QString left = speech.text();
      speech.say("ECHO");
      if (speech.view()) speech.press(Qt::Key_X);
      QVERIFY2(speech.text().contains("ECHOx") || speech.text() == left, name);
    }
  }

  void who_speaks_is_not_led_to_the_next_line() {
    Speech speech;
    QVERIFY(write_file(speech.path("moon.py"), "import time\ntime.sleep(0.5)\nlevel = 1\n"));
    QVERIFY(write_file(speech.path("other.py"), "import moon\n"));
    speech.click("other.py");
    QTRY_COMPARE(speech.text(), "import moon\n");
    speech.press("Debug 37");
    const auto* panel = speech.window->findChild<DebuggerPanel*>();
    QTRY_VERIFY(panel->output_text->toPlainText().contains("connected"));
    speech.open("moon.py");
    CanvasScene& moon = *speech.view()->canvas_scene();
    moon.posline = moon.document().get_item_line_by_lineno_in_pyfile(3);
    moon.breakpoints().set_breakpoint();
    speech.click("boats.py");
    QTRY_COMPARE(speech.text(), boats);
    speech.begin();
    speech.press("Run Code");
    speech.go_to(last_line);
    while (!moon.breakpoints().pause_line) speech.say("ALPHA");
    speech.say("BRAVO");
    QVERIFY(speech.text().endsWith("ALPHA BRAVO\n"));
    QVERIFY(moon.document().text().endsWith("level = 1\n"));
  }

  void words_are_offered_below_the_pane_also_beside_the_ai_area() {
    Speech speech;
    speech.begin();
    speech.window->resize(1400, 800);
    speech.go_to(last_line);
    speech.say("name");
    speech.window->findChild<MainMenuBar*>()->ai_area_action->trigger();
    const VoicePane& pane = *speech.pane();
    const auto room_below_field = [&] {
      const QPoint top = pane.cursor_position_label->mapTo(speech.window.get(), QPoint());
      return QRect(top, pane.mapTo(speech.window.get(), pane.rect().bottomRight()));
    };
    QTRY_VERIFY(room_below_field().contains(speech.bar()->geometry()));
    const auto ask = [&speech] {
      speech.window->findChild<SpokenWindow*>()->chat("why", false, [](const Result<QString>&) {});
    };
    ask();
    ask();
    QCOMPARE(pane.findChildren<AnswerWait*>().size(), 1);
    QTRY_VERIFY(pane.findChildren<AnswerWait*>().isEmpty());
  }

  void the_pane_goes_with_the_voice_unless_something_is_in_it() {
    Speech speech;
    speech.begin();
    QVERIFY(speech.pane()->isVisible());
    speech.go_to(last_line);
    speech.say("name");
    QTRY_VERIFY(speech.bar() && speech.bar()->isVisible());
    speech.pipe.close();
    QTRY_VERIFY(!speech.pane()->isVisible());
    QVERIFY(!speech.bar()->isVisible());
    speech.begin();
    QTRY_VERIFY(speech.pane()->isVisible());
    speech.pane()->findChild<VoiceLineEdit*>()->setPlainText("kept");
    speech.pipe.close();
    QTRY_VERIFY(speech.hint().startsWith("Nobody is listening"));
    QVERIFY(speech.pane()->isVisible());
  }
};

const AddTest<VoiceAreaTest> add("voice_area_test");
#include "voice_area_test.moc"
