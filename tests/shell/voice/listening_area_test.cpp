#include "shell/voice/listening_area.h"

#include <csignal>

#include "base/files.h"
#include "microphone.h"
#include "shell/look/main_menu_bar.h"
#include "shell/look/toast_label.h"
#include "shell/spoken_program.h"
#include "shell/voice/recogniser_model_dialog.h"
#include "shell/voice/similar_word_training.h"
#include "test_registry.h"

namespace {

constexpr char chinese[] = "cmn-latn-pinyin+m3";

const QMap<QString, QByteArray> files = {{"boats.py",
                                          "class Boat:\n"
                                          "    def label(self, harbour, message):\n"
                                          "        self.harbour = harbour\n"
                                          "        self.message = message\n"
                                          "        status = 0\n"},
                                         {"sea.py", "depth = 0\n"}};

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
  void restart(const QString& file = "boats.py") {
    microphone.pull_out();
    start(project);
    click(file);
    QTRY_VERIFY(view());
    window->activateWindow();
  }
  // They are counted in the background, and told when nothing has changed for a while.
  static void let_words_reach_listener() { QTest::qWait(500); }
  void hear(const QString& text, const QString& voice = "en-us+m3") {
    let_words_reach_listener();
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
  void a_newly_chosen_recogniser_takes_over();
  void taught_words_are_understood_after_a_restart();
  void words_of_the_lists_are_heard_in_other_files();
  void another_recogniser_is_taught_without_the_own_one();
  void nothing_is_obeyed_while_the_panel_is_open();
};

void ListeningAreaTest::what_is_said_stands_in_the_file() {
  ListeningProgram program;
  program.start_listening();
  const auto on_disk = [&] { return read_file(program.path("boats.py")).value_or({}); };
  program.go_to(5);
  program.hear("harbour");
  program.hear("status");
  QCOMPARE(program.line(5), "        status = 0 harbour status");
  QTRY_VERIFY(on_disk().endsWith("status = 0 harbour status\n"));
  program.hear("shan1 chu2", chinese);
  QTRY_VERIFY(on_disk().endsWith("self.message = message\n"));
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
  while (program.line(5) == "        status = 0") {  // it is deaf while it speaks itself
    program.microphone.say("harbour");
    QTest::qWait(50);
  }
  QVERIFY(program.line(5).startsWith("        status = 0 harbour"));
  program.window.reset();
  QVERIFY(listeners().isEmpty());
}

void ListeningAreaTest::a_newly_chosen_recogniser_takes_over() {
  ListeningProgram program;
  const QSignalSpy starts(program.window->findChild<ListeningArea*>(),
                          &ListeningArea::recogniser_started);
  program.start_listening();
  const QSignalSpy changes(&program.session(), &VoiceSession::ready_changed);
  program.window->findChild<MainMenuBar*>()->kaldi_model_action->trigger();
  QTest::keyClick(program.window->findChild<RecogniserModelDialog*>(), Qt::Key_Return);
  QTRY_COMPARE(changes.size(), 2);
  QVERIFY(program.session().vosk_ready() && program.start_action().isChecked());
  QTRY_COMPARE(listeners().size(), 1);

  const QString library = program.folder.filePath("model.so");
  QVERIFY(write_file(library, "") && write_file(program.folder.filePath("tokens.txt"), ""));
  program.window->findChild<MainMenuBar*>()->kaldi_model_action->trigger();
  const auto fields =
      program.window->findChildren<RecogniserModelDialog*>().last()->findChildren<QLineEdit*>();
  fields[0]->setText(library);
  fields[1]->setText(program.folder.path());
  QTest::keyClick(fields[1], Qt::Key_Return);
  QTRY_COMPARE(starts, QList<QVariantList>({{false}, {false}, {true}}));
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
    QCOMPARE(program.session().last_heard().english, command);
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

void ListeningAreaTest::words_of_the_lists_are_heard_in_other_files() {
  ListeningProgram program;
  program.let_words_reach_listener();
  program.window->findChild<MainMenuBar*>()->create_word_lists_action->trigger();
  QTRY_VERIFY_WITH_TIMEOUT(program.toast().contains("high-frequency"), 30'000);
  program.restart("sea.py");
  program.start_listening();
  program.go_to(1);
  program.hear("harbour");
  QCOMPARE(program.line(1), "depth = 0 harbour");
}

void ListeningAreaTest::another_recogniser_is_taught_without_the_own_one() {
  SpokenProgram program(files, "boats.py");
  program.begin();
  program.window->findChild<MainMenuBar*>()->read_words_action->trigger();
  const auto* panel = program.window->findChild<SimilarWordTraining*>();
  QCOMPARE(panel->similar_target_word(), "删除");
  const QString text = program.text();
  program.say("山出");
  QVERIFY(std::ranges::any_of(panel->findChildren<QLabel*>(),
                              [](const QLabel* label) { return label->text() == "Heard: 山出"; }));
  QCOMPARE(program.text(), text);
  QVERIFY(listeners().isEmpty());
  const QString similar_words = program.folder.filePath("resources/Plenwick_res/similar_words.txt");
  QTRY_VERIFY(read_file(similar_words).value_or({}).contains("山出 删除"));
}

void ListeningAreaTest::nothing_is_obeyed_while_the_panel_is_open() {
  ListeningProgram program;
  program.window->findChild<MainMenuBar*>()->read_words_action->trigger();
  program.microphone.plug_in();
  QTRY_VERIFY(program.session().vosk_ready());
  const auto* panel = program.window->findChild<SimilarWordTraining*>();
  const QString text = program.text();
  const struct {
    const char* jump_to;
    const char* said;
    const char* shown;
  } steps[] = {
      {"", "nobody wants to learn such a long sentence", "Not clear. One or two words"},
      {"", "remove it", "Heard once"},
      {"no such word", "remove it", "The END. Not found."},
  };
  for (const auto& [jump_to, said, shown] : steps) {
    auto* input = panel->findChild<QLineEdit*>();
    input->setText(jump_to);
    if (*jump_to) QTest::keyClick(input, Qt::Key_Return);
    program.go_to(5);
    program.hear(said);
    QTRY_VERIFY(std::ranges::any_of(panel->findChildren<QLabel*>(),
                                    [&](const QLabel* label) { return label->text() == shown; }));
    QCOMPARE(program.text(), text);
  }
  program.start_action().trigger();
  QTRY_VERIFY(!panel->isVisible());
  QCOMPARE(program.session().stages.voice_stage(), VoiceStage::Code);
}

const AddTest<ListeningAreaTest> add("listening_area_test");

}  // namespace

#include "listening_area_test.moc"
