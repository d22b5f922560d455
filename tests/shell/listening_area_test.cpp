#include "shell/listening_area.h"

#include <csignal>

#include "base/files.h"
#include "microphone.h"
#include "shell/main_menu_bar.h"
#include "shell/spoken_program.h"
#include "shell/toast_label.h"
#include "test_registry.h"
#include "voice/similar_word_training.h"

namespace {

constexpr char chinese[] = "cmn-latn-pinyin+m3";

const QMap<QString, QByteArray> files = {{"boats.py",
                                          "class Boat:\n"
                                          "    def label(self, harbour, message):\n"
                                          "        self.harbour = harbour\n"
                                          "        self.message = message\n"
                                          "        status = 0\n"}};

// That this process has started.
QList<pid_t> listeners() {
  constexpr char name[] = "dromble_listen";  // the system cuts names
  QList<pid_t> found;
  for (const QString& task : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
    const QByteArray ids = read_file("/proc/self/task/" + task + "/children").value_or({});
    for (const QByteArray& id : ids.split(' '))
      if (read_file("/proc/" + id + "/comm").value_or({}).startsWith(name)) found += id.toInt();
  }
  return found;
}

struct ListeningProgram : SpokenProgram {
  ListeningProgram() : SpokenProgram(files, "boats.py") {}
  QAction& start_action() const { return *window->findChild<MainMenuBar*>()->start_voice_action; }
  void start_listening() {
    start_action().trigger();
    microphone.plug_in();
    QTRY_VERIFY(session().vosk_ready());
  }
  void restart() {
    microphone.pull_out();
    start(project);
    click("boats.py");
    QTRY_VERIFY(view());
    window->activateWindow();
  }
  void hear(const QString& text, const QString& voice = "en-us+m3") {
    QTest::qWait(50);  // what the listener is told leaves this process with the next event
    const QSignalSpy heard(&session(), &VoiceSession::heard_text);
    microphone.say(text, voice);
    QTRY_VERIFY(!heard.isEmpty());
  }
  QString toast() const {
    for (const ToastLabel* each : window->findChildren<ToastLabel*>())
      if (!each->isHidden()) return each->text();
    return {};
  }

  Microphone microphone;
};

class ListeningAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_said_stands_in_the_file();
  void listening_stops_and_starts_again();
  void a_failure_is_told_and_nothing_stays_behind_data();
  void a_failure_is_told_and_nothing_stays_behind();
  void a_listener_that_breaks_down_starts_once_more();
  void taught_words_are_understood_after_a_restart();
};

void ListeningAreaTest::what_is_said_stands_in_the_file() {
  ListeningProgram program;
  program.start_listening();
  program.go_to(5);
  QTest::qWait(1000);
  for (const char* word : {"self", "harbour", "message", "status"}) {
    program.hear(word);
    qInfo() << word << program.line(5) << program.hint();
  }
  program.hear("shan1 chu2", chinese);
  qInfo() << program.line(5) << program.hint();
}

void ListeningAreaTest::listening_stops_and_starts_again() {
  ListeningProgram program;
  program.start_listening();
  QCOMPARE(program.session().numbered(), VoiceInput::Numbered::LinesAndPlaces);
  QTest::keyPress(program.window->windowHandle(), Qt::Key_Alt);
  QTest::keyRelease(program.window->windowHandle(), Qt::Key_Alt);
  QVERIFY(program.session().hearing().letter_mode_on);

  program.start_action().trigger();
  QTRY_VERIFY(!program.session().vosk_ready());
  QCOMPARE(program.session().numbered(), VoiceInput::Numbered::Nothing);
  QTRY_VERIFY(listeners().isEmpty());
  QTest::keyPress(program.window->windowHandle(), Qt::Key_Alt);
  QTest::keyRelease(program.window->windowHandle(), Qt::Key_Alt);
  program.press(Qt::Key_Escape);  // leaves the menu bar

  program.microphone.pull_out();
  program.start_listening();
  QVERIFY(program.start_action().isChecked());
  QCOMPARE(program.session().numbered(), VoiceInput::Numbered::LinesAndPlaces);
  program.go_to(5);
  program.hear("harbour");
  QCOMPARE(program.line(5), "        status = 0 harbour");
}

void ListeningAreaTest::a_failure_is_told_and_nothing_stays_behind_data() {
  QTest::addColumn<QString>("failure");
  QTest::addColumn<QString>("sentence");
  QTest::newRow("the microphone is pulled out") << "pull"
                                                << "The microphone has stopped.";
  QTest::newRow("the listener breaks down twice")
      << "kill"
      << "Voice input has broken down. “Start” in the menu “Voice” tries again.";
}

void ListeningAreaTest::a_failure_is_told_and_nothing_stays_behind() {
  QFETCH(const QString, failure);
  QFETCH(const QString, sentence);
  ListeningProgram program;
  program.start_listening();
  if (failure == "pull") program.microphone.pull_out();
  for (int time = 0; failure == "kill" && time < 2; ++time) {
    QTRY_COMPARE(listeners().size(), 1);
    const pid_t id = listeners().first();
    kill(id, SIGKILL);
    QTRY_VERIFY(!listeners().contains(id));
  }
  QTRY_COMPARE(program.toast(), sentence);
  QTRY_VERIFY(!program.session().vosk_ready());
  QVERIFY(!program.start_action().isChecked());
  program.type("1", 5);
  QTRY_COMPARE(program.line(5), "        status = 01");
  QTRY_VERIFY(listeners().isEmpty());
}

void ListeningAreaTest::a_listener_that_breaks_down_starts_once_more() {
  ListeningProgram program;
  program.start_listening();
  const pid_t first = listeners().first();
  program.microphone.pull_out();
  kill(first, SIGKILL);
  QTRY_VERIFY(!listeners().isEmpty() && listeners().first() != first);
  program.microphone.plug_in();
  program.go_to(5);
  while (program.line(5) != "        status = 0 harbour") {  // it is deaf while it speaks itself
    program.microphone.say("harbour");
    QTest::qWait(50);
  }
  program.window.reset();
  QVERIFY(listeners().isEmpty());
}

void ListeningAreaTest::taught_words_are_understood_after_a_restart() {
  // An English speaker's own words for the commands that the panel asks for first.
  const std::pair<QString, QString> taught[] = {{"remove it", "delete"},
                                                {"take away", "cut"},
                                                {"start", "run"},
                                                {"leave", "exit"},
                                                {"go back", "back"}};
  ListeningProgram program;
  program.window->findChild<MainMenuBar*>()->read_words_action->trigger();
  program.microphone.plug_in();
  QTRY_VERIFY(program.session().vosk_ready());
  const auto* panel = program.window->findChild<SimilarWordTraining*>();
  const auto is_kept = [](const QLabel* label) { return label->text() == "Heard once"; };
  const QString text = program.text();
  for (const auto& [words, command] : taught) {
    program.hear(words);
    QTRY_VERIFY(std::ranges::any_of(panel->findChildren<QLabel*>(), is_kept));
    program.press("Next Word");
  }
  QCOMPARE(program.text(), text);

  program.restart();
  program.start_listening();
  for (const auto& [words, command] : taught) {
    program.hear(words);
    QCOMPARE(program.session().last_heard().english, command);
  }
}

const AddTest<ListeningAreaTest> add("listening_area_test");

}  // namespace

#include "listening_area_test.moc"
