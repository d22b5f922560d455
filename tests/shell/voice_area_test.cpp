#include "shell/voice_area.h"

#include "canvas/search/command_line_edit.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/search/scene_words.h"
#include "shell/test_window.h"
#include "test_registry.h"
#include "voice/candidate_word_bar.h"
#include "voice/voice_line_edit.h"
#include "voice/voice_pane.h"
#include "voice/voice_word_list_popup.h"

namespace {

const char boats[] =
    "class Boat:\n"
    "    def __init__(self, name):\n"
    "        self.name = name\n"
    "        self.nameplate = self.name\n"
    "x = \n";
constexpr int last_line = 5;

// Somebody speaks while the file above is open.
struct Speech : TestWindow {
  Speech() : TestWindow({{"boats.py", boats}, {"other.py", "1\n"}}) {
    start(project);
    window->resize(1200, 800);
    click("boats.py");
    QTRY_VERIFY(view());
    window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(window.get()));
    pipe.setFileName(RecogniserLink::pipe_path(folder.filePath("resources/Plenwick_res")));
    QTRY_VERIFY(pipe.exists());
  }
  void begin() {
    QVERIFY(pipe.open(QFile::WriteOnly | QFile::Unbuffered));
    pipe.write("ready@@**\n");
    QTRY_VERIFY(pane());
  }
  // Until the last of them has come in.
  void say(const QString& words) {
    pane()->findChild<QLabel*>()->clear();
    pipe.write(QString(words).replace(' ', '\n').toUtf8() + '\n');
    QTRY_VERIFY(hint().endsWith("Heard: " + words.section(' ', -1)));
  }
  void go_to(int line) const {
    CanvasScene& scene = *view()->canvas_scene();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(line), -1});
  }
  QString line(int number) const { return text().section('\n', number - 1, number - 1); }
  void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const {
    QTest::keyClick(window->windowHandle(), key, modifiers);
  }
  // A button on the bar or in the popup.
  void click_word(const QWidget* widget, const QString& word) const {
    QTRY_VERIFY(button(widget, word));
    QTest::mouseClick(button(widget, word), Qt::LeftButton);
  }

  VoicePane* pane() const { return window->findChild<VoicePane*>(); }
  QString hint() const {
    const auto* label = pane()->findChild<QLabel*>();
    return label->text().remove(QRegularExpression("<[^>]*>"));
  }
  const QWidget* bar() const { return window->findChild<CandidateWordBar*>(); }
  const QWidget* popup() const { return window->findChild<VoiceWordListPopup*>(); }

  QFile pipe;

 private:
  static QPushButton* button(const QWidget* widget, const QString& word) {
    if (widget && widget->isVisible())
      for (QPushButton* each : widget->findChildren<QPushButton*>())
        if (each->isVisible() && each->text() == word) return each;
    return nullptr;
  }
};

}  // namespace

// From the recogniser's pipe to text, file and screen.
class VoiceAreaTest : public QObject {
  Q_OBJECT
 private slots:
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
    speech.go_to(last_line);
    speech.press(Qt::Key_F, Qt::ControlModifier);
    speech.say("self name");
    QCOMPARE(speech.window->findChild<SceneSearchBar*>()->findChild<CommandLineEdit*>()->text(),
             "self.name");
    auto* field = speech.pane()->findChild<VoiceLineEdit*>();
    QTest::mouseClick(field->viewport(), Qt::LeftButton);
    speech.say("name");
    QCOMPARE(field->toPlainText(), "name");
    speech.click("other.py");
    QTRY_COMPARE(speech.text(), "1\n");
    speech.go_to(1);
    speech.say("name");
    QCOMPARE(speech.text(), "1 name\n");
    QCOMPARE(field->toPlainText(), "name");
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
    QTRY_VERIFY(words_are_welcome());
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
    speech.press(Qt::Key_Z, Qt::ControlModifier);
    speech.press(Qt::Key_Z, Qt::ControlModifier);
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

  void typing_and_speaking_do_not_disturb_each_other() {
    Speech speech;
    speech.begin();
    speech.go_to(last_line);
    QString typed;
    for (int i = 0; i < 60; ++i) {
      if (i % 6 == 0) speech.pipe.write("SPOKEN\n");
      const QChar letter('a' + i % 26);
      typed += letter;
      QTest::keyClick(speech.window->focusWidget(), letter.toLatin1());
      if (i % 20 == 19) speech.press(Qt::Key_Return);
      QTest::qWait(5);
    }
    const auto spoken = [&speech] { return speech.text().count("SPOKEN"); };
    QTRY_COMPARE(spoken(), 10);
    const QString all = speech.text().sliced(QString(boats).size() - 1);
    QCOMPARE(all.count('\n'), 4);
    QCOMPARE(QString(all).remove("SPOKEN").remove(QRegularExpression("\\s")), typed);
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
