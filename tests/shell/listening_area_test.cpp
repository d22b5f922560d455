#include "shell/listening_area.h"

#include "microphone.h"
#include "shell/main_menu_bar.h"
#include "shell/spoken_program.h"
#include "test_registry.h"

namespace {

constexpr char chinese[] = "cmn-latn-pinyin+m3";

const QMap<QString, QByteArray> files = {
    {"boats.py",
     "class Boat:\n"
     "    def label(self, harbour, message):\n"
     "        self.harbour = harbour\n"
     "        self.message = message\n"
     "        status = 0\n"}};

struct ListeningProgram : SpokenProgram {
  ListeningProgram() : SpokenProgram(files, "boats.py") {}
  QAction& start_action() const {
    return *window->findChild<MainMenuBar*>()->start_voice_action;
  }
  void start_listening() {
    start_action().trigger();
    microphone.plug_in();
    QTRY_VERIFY(session().vosk_ready());
  }
  void hear(const QString& text, const QString& voice = "en-us+m3") {
    const QSignalSpy heard(&session(), &VoiceSession::heard_text);
    microphone.say(text, voice);
    QTRY_VERIFY(!heard.isEmpty());
  }

  Microphone microphone;
};

class ListeningAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_said_stands_in_the_file();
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

const AddTest<ListeningAreaTest> add("listening_area_test");

}  // namespace

#include "listening_area_test.moc"
