#include "canvas/canvas_widget.h"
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

const char harbour[] =
    "import boats\n"
    "\n"
    "def depth(tide):\n"
    "    return tide + 3\n";

using Changes = QList<std::pair<const char*, const char*>>;

}  // namespace

// Whole conversations with the program: what is said, and what the files hold afterwards.
class ConversationTest : public QObject {
  Q_OBJECT
 private slots:
  void who_speaks_needs_no_hands_data() {
    QTest::addColumn<QString>("said");  // "L5" is the number beside line 5, "M:copy" that in a menu
    QTest::addColumn<Changes>("changes");  // from the old texts to the new ones
    QTest::addColumn<QString>("stage");
    const auto add = [](const char* name, const char* said, const Changes& changes,
                        const char* stage = "Code") {
      QTest::newRow(name) << said << changes << stage;
    };
    add("gives a class another argument",
        "L4 编辑 #第零 #02 , crew ): 完成 "
        "L6 编辑 换行 self . crew = crew 完成 "
        "L6 #第一 #05 #72 old",
        {{"name):", "name, crew):"},
         {"self.draught = 2\n", "draught old = 2\n        self.crew = crew\n"}});
    add("writes a function and calls it",
        "多选 输入 def tides ( ) : 换行 return [ ] 插入 L8 #04 "
        "L9 输入 #第零 #02 tides ( . 撤销 )",
        {{"hours = []", "hours = tides()"},
         {"return hours\n", "return hours\ndef tides():\n    return []\n"}});
    add("moves a function into another file",
        "菜单 #03 点击 M:edit 多选 L3 L4 剪切 "
        "菜单 #71 L8 粘贴 "
        "菜单 #72 L1 输入 换行 from boats import depth",
        {{"def depth(tide):\n    return tide + 3\n", ""},
         {"def plan", "def depth(tide):\n    return tide + 3\ndef plan"},
         {"import boats\n", "import boats\nfrom boats import depth\n"}});
    add("renames what is found",
        "点击 M:Search hours 完成 输入 times 向下 #第零 向下 退出 "
        "点击 M:Search boat 完成 输入 删除 #05 ship #第一 退出",
        {{"hours = []", "times = []"}, {"plan(boat)", "plan(ship)"}});
    add("thinks better of it",
        "L6 删除 L5 多选 L9 L10 L1 删除 撤销 撤销 "
        "L8 编辑 import 退 #第零 #05 进 后退 完成 "
        "插入 L6 退出 菜单 #72 退出",
        {});
    add("takes signs and words from lists",
        "L9 输入 换行 备用 #33 not hours 输入 换行 hours 标点 #01 none 菜单",
        {{"hours = []\n", "hours = []\n    if not hours:\n        hours = None\n"}}, "Menu");
    add("copies a line to another place", "L1 复制 L9 粘贴",
        {{"    hours =", "    import os\n    hours ="}});
    add("goes on below a function", "L10 输入 换行 退格 def dock ( ) : 换行 pass",
        {{"return hours\n", "return hours\ndef dock():\n    pass\n"}});
    add("replaces by the numbers in the bar", "L6 点击 M:Search name 完成 输入 title #95 #95 退出",
        {{"name):\n        self.name", "title):\n        self.title"}});
    add("leaves a search for a place", "L6 点击 M:Search name 完成 #72 old",
        {{"self.draught", "self.old draught"}});
    add("edits a line while a search is open", "L6 点击 M:Search name 完成 L6 编辑 5 完成 退出",
        {{"draught = 2", "draught = 25"}});
    add("picks no word where it was not offered", "L6 #72 bo 补全 输入 #91",
        {{"self.draught", "self.bo draught"}});
    add("goes from the field to a place of the line", "L6 编辑 #72 old",
        {{"self.draught", "self.old draught"}});
    add("finishes what was taken back", "L6 编辑 撤销 完成 #01", {});
    add("fetches a line again", "L6 编辑 撤销 编辑 #第零 #01 3 完成",
        {{"draught = 2", "draught = 3"}});
    add("opens a block", "L9 输入 换行 备用 #33 os 换行 pass",
        {{"hours = []\n", "hours = []\n    if os:\n        pass\n"}});
    add("goes to the beginning of a line that was just said", "L9 输入 换行 pass L10 hours ;",
        {{"hours = []\n", "hours = []\n    hours; pass\n"}});
    add("types a digit", "L6 输入 5", {{"draught = 2", "draught = 25"}});
    add("says nothing with a single digit word", "L6 五 @*e*nd", {});
    add("finishes with nothing in the field", "L6 完成", {});
  }

  void who_speaks_needs_no_hands() {
    QFETCH(QString, said);
    QFETCH(Changes, changes);
    QFETCH(QString, stage);
    SpokenProgram program({{"boats.py", boats}, {"harbour.py", harbour}}, "boats.py");
    program.begin();
    for (const QString& each : said.split(' ')) {
      static const QRegularExpression line("^L(\\d+)$");
      const QRegularExpressionMatch match = line.match(each);
      const CanvasScene* scene = &program.scene();
      program.say(match.hasMatch()        ? program.label_of(match.captured(1).toInt())
                  : each.startsWith("M:") ? program.label_in_menu(each.sliced(2))
                                          : each);
      if (each == "M:edit") QTRY_VERIFY(&program.scene() != scene);  // the file has to be read
    }
    QVERIFY2(program.hint().startsWith(stage), qPrintable(program.hint()));
    for (const CanvasWidget* canvas : program.host().canvas_widgets()) {
      CanvasScene& scene = *canvas->canvas_scene();
      QVERIFY(scene.saving().save_before_closing());
      QCOMPARE(*read_file(scene.pyfile_path), scene.document().text().toUtf8());
    }
    QByteArray texts = QByteArray(boats) + harbour;
    for (const auto& [old_text, new_text] : changes) texts.replace(old_text, new_text);
    QCOMPARE(*read_file(program.path("boats.py")) + *read_file(program.path("harbour.py")), texts);
  }

  void a_function_goes_beside_another() {
    SpokenProgram program({{"boats.py", boats}}, "boats.py");
    program.begin();
    const HousePtr boat = program.house(3);
    const HousePtr plan = program.house(8);
    for (const auto& [place, is_there] : QList<std::pair<QString, std::function<bool()>>>{
             {"#01", [&] { return plan->right() <= boat->left(); }},
             {"#02", [&] { return boat->right() <= plan->left(); }},
             {"#04", [&] { return plan->bottom() <= boat->top(); }}}) {
      program.say(program.label_of(8) + " 点击");
      program.say(program.label_in_menu("Move Function"));
      program.say(program.label_of(boat->name_line()));
      QVERIFY2(program.hint().contains("1 left of it"), qPrintable(program.hint()));
      program.say(place);
      QVERIFY2(is_there(), qPrintable(place));
      QCOMPARE(program.scene().document().text(), boats);
    }
  }
};

const AddTest<ConversationTest> add("conversation_test");
#include "conversation_test.moc"
