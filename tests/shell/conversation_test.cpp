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
    add("dictates at a place of a line", "L6 #72 old", "self.draught", "self.old draught");
    add("deletes characters before the cursor", "L6 输入 #第零 #02 5", "draught = 2",
        "draught = 5");
    add("deletes characters behind the cursor", "L6 #第一 #05 boat", "self.draught",
        "boat draught");
    add("deletes a line", "L6 删除", "        self.draught = 2\n", "");
    add("deletes several lines", "L6 多选 L9 L10 L1 删除", boats,
        "\nclass Boat:\n    def __init__(self, name):\n        self.name = name\n"
        "        self.draught = 2\n\ndef plan(boat):\n");
    add("undoes it", "L6 删除 撤销", "", "");
    add("copies a line to another place", "L1 复制 L9 粘贴", "    hours",
        "    import os\n    hours");
    add("changes a line in the field", "L6 编辑 #第零 #01 3 完成", "draught = 2", "draught = 3");
    add("makes two lines of one", "L6 编辑 换行 pass 完成", "draught = 2\n",
        "draught = 2\n        pass\n");
    add("changes a header", "L8 编辑 #第零 #02 , day ): 完成", "plan(boat):", "plan(boat, day):");
    add("inserts below a line", "输入 L9 退出 插入 L9 #02", "", "");
    add("opens a line", "L9 输入 换行 pass", "hours = []\n", "hours = []\n    pass\n");
    add("replaces what was found", "L6 点击 #48 name 完成 输入 title #95 #95 退出",
        "self.name = name", "self.title = title");
    add("leaves a search for a place", "L6 点击 #48 name 完成 #72 old", "self.draught",
        "self.old draught");
    add("picks no word where it was not offered", "L6 #72 bo 补全 输入 #91", "self.draught",
        "self.bo draught");
    add("goes from the field to a place of the line", "L6 编辑 #72 old", "self.draught",
        "self.old draught");
    add("finishes what was taken back", "L6 编辑 撤销 完成 #01", "", "");
    add("fetches a line again", "L6 编辑 撤销 编辑 #第零 #01 3 完成", "draught = 2", "draught = 3");
    add("opens a block", "L9 输入 换行 备用 #33 os 换行 pass", "hours = []\n",
        "hours = []\n    if os:\n        pass\n");
    add("types a digit", "L6 输入 5", "draught = 2", "draught = 25");
    add("says nothing with a single digit word", "L6 五 @*e*nd", "", "");
    add("finishes with nothing in the field", "L6 完成", "", "");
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
    QVERIFY(program.view()->canvas_scene()->saving().save_before_closing());
    QCOMPARE(*read_file(program.path("boats.py")), program.text().toUtf8());
  }
};

const AddTest<ConversationTest> add("conversation_test");
#include "conversation_test.moc"
