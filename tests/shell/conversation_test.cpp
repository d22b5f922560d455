#include "canvas/editing/scene_saving.h"
#include "shell/spoken_program.h"
#include "test_registry.h"

namespace {

const char boats[] =
    "import os\n"
    "\n"
    "class Boat:\n"
    "    def __init__(self, name):\n"
    "        self.name = name\n"
    "        self.draught = 2\n"
    "\n"
    "def plan(boat):\n"
    "    hours = []\n"
    "    return hours\n";

}  // namespace

// Whole conversations with the program: what is said, and what the file holds afterwards.
class ConversationTest : public QObject {
  Q_OBJECT
 private slots:
  void who_speaks_needs_no_hands_data() {
    QTest::addColumn<QString>("said");  // "L5" is the number beside line 5
    QTest::addColumn<QString>("new_text");
    QTest::addColumn<QString>("old_text");  // in whose place that stands
    const auto add = [](const char* name, const char* said, const char* old_text,
                        const char* new_text) {
      QTest::newRow(name) << said << new_text << old_text;
    };
    add("dictates at a place of a line", "L6 #73 old", "self.draught", "self.old draught");
    add("deletes characters", "L6 输入 #第零 #02 5", "draught = 2", "draught =5");
  }

  void who_speaks_needs_no_hands() {
    QFETCH(QString, said);
    QFETCH(QString, new_text);
    QFETCH(QString, old_text);
    SpokenProgram program({{"boats.py", boats}}, "boats.py");
    program.begin();
    for (const QString& each : said.split(' '))
      program.say(each.startsWith('L') ? program.label_of(each.sliced(1).toInt()) : each);
    QCOMPARE(program.text(), QString(boats).replace(old_text, new_text));
    QTRY_COMPARE(*read_file(program.path("boats.py")), program.text().toUtf8());
  }
};

const AddTest<ConversationTest> add("conversation_test");
#include "conversation_test.moc"
