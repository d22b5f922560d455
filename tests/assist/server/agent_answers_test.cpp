#include "assist/server/agent_answers.h"

#include <QAbstractEventDispatcher>

#include "analysis/python/python_syntax.h"
#include "assist/played_store.h"
#include "base/background.h"
#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/editing/text_change.h"
#include "canvas/items/code_line_item.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

constexpr char old_program[] =
    "def extract_detail_page_info(page):\n"
    "    return page\n"
    "print(1)\n";
constexpr char new_function[] =
    "def extract_detail_page_info(page):\n"
    "    return page.title\n";
const JsonObject function_answer{{"answer_type", "detail_page_analyze"},
                                 {"function_str", new_function}};

// The user works on shop.py in the folder of his tools, and notes what happens.
class Desk : public TestCanvas, private AgentWindow {
 public:
  Desk() {
    host().state.up_res_path = folder.filePath("resources");
    host().state.vibe_coding = true;
    open(shop);
  }

  QString path(const QString& name) const {
    return QDir(folder.path()).canonicalPath() + '/' + name;
  }
  QString read(const QString& name) const { return *read_text(path(name)); }

  // What happens by it, with all that goes on in the background.
  QStringList take(const Json& told, const AgentRequest& request) {
    events.clear();
    emit relay.answered(told, request);
    do waiting_threads().waitForDone();
    while (QAbstractEventDispatcher::instance()->processEvents(QEventLoop::AllEvents));
    return events;
  }
  AgentRequest program_request() {
    return {.content = {{"query", "detail_page_analyze"}},
            .target_file = shop,
            .program =
                [this](const QString& function_str, const UiText& problem) {
                  events +=
                      "program gets \"" + function_str.section('(', 0, 0) + "\" " + problem.english;
                },
            .asker = running_program.get()};
  }

  QTemporaryDir folder;
  const QString shop = path("shop.py");
  QStringList events;
  bool agrees = true;
  const QObject* asked_for = nullptr;  // with which the question would go
  std::unique_ptr<QObject> running_program = std::make_unique<QObject>();
  ServerRelay relay{host().state,
                    [this](const UiText& question, const UiText&, const UiText&,
                           const std::function<void(bool)>& heard, const QObject* subject) {
                      asked_for = subject;
                      const bool is_new = question.english.contains("new tool");
                      events += (is_new ? "ask about new " : "ask about ") +
                                question.english.section('"', 1, 1);
                      heard(agrees);
                    },
                    {.pause = std::chrono::milliseconds(10)}};
  AgentAnswers answers{relay, host(), *this, folder.path()};

 private:
  void open(const QString& file) {
    if (!QFile::exists(file) && !write_file(file, old_program)) qFatal("no disk");
    const QString text = *read_text(file);
    scene().saving().take_file(file, text);
    scene().create_canvas_scene_content_from_py(text);
  }
  void open_behind(const QString& file, const std::function<void(CanvasWidget*)>& then) override {
    if (file != widget.widget_file_path) open(file);
    then(&widget);
  }

  void tell(const UiText& text) override { events += "tell " + text.english; }
  void show_answer(const QString& text, const AgentRequest& request) override {
    events += "answer to " + request.question + ": " + text;
  }
  void show_new_code(const QString& code, const AgentRequest&, bool offers_comparison) override {
    events += (offers_comparison ? "offer " : "show ") + code;
  }
  void forget_new_code() override { events += "forget code"; }
  void tool_made() override { events += "new tool"; }
  void run_target(const QString& file) override { events += "run " + QFileInfo(file).fileName(); }
  void write_canvases(const std::function<void()>& written) override {
    events += "write canvases";
    written();
  }
};

}  // namespace

class AgentAnswersTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }

  void only_functions_and_new_code_are_its_business_data() {
    QTest::addColumn<Json>("answer");
    QTest::addColumn<QStringList>("events");
    const auto add = [](const char* name, const Json& answer, const QStringList& events) {
      QTest::newRow(name) << answer << events;
    };
    const QString empty = "tell The server agent has sent new code, but it is empty.";
    const JsonMember new_code{"answer_type", "new_code"};
    add("words", JsonObject{{"stage", "back_answer_for_show"}}, {"other"});
    add("an error in place of code", JsonObject{new_code, {"err info", "Too long."}}, {"other"});
    add("code to compare", JsonObject{new_code, {"new_code", "a = 1\n"}}, {"offer a = 1\n"});
    add("empty code", JsonObject{new_code, {"new_code", " \n"}}, {empty});
    add("code that is no text", JsonObject{new_code, {"new_code", JsonArray{"a"}}}, {empty});
    add("code follows", JsonObject{{"wait_for_new_code", 0}}, {"forget code", "other"});
    add("a function, but no program has asked",
        JsonObject{{"answer_type", "find_skulo"}, {"function_str", new_function}}, {"other"});
  }
  void only_functions_and_new_code_are_its_business() {
    QFETCH(Json, answer);
    Desk desk;
    desk.host().state.vibe_coding = false;
    QObject::connect(&desk.answers, &AgentAnswers::other_answered,
                     [&desk] { desk.events += "other"; });
    QTEST(desk.take(answer, {.content = {}, .question = "Why?", .target_file = desk.shop}),
          "events");
    QCOMPARE(desk.scene().document().text(), old_program);
  }

  void new_code_runs_in_its_file_when_the_user_has_agreed_once() {
    Desk desk;
    const auto answer = [&desk](const QString& code) {
      return desk.take(JsonObject{{"answer_type", "new_code"}, {"new_code", code}},
                       {.content = {}, .target_file = desk.shop, .asker = &desk.relay});
    };
    desk.agrees = false;
    QCOMPARE(answer("a = 1"), QStringList({"show a = 1", "ask about shop.py"}));
    QCOMPARE(desk.scene().document().text(), old_program);

    desk.agrees = true;
    QCOMPARE(answer("a = 2"), QStringList({"show a = 2", "ask about shop.py", "run shop.py"}));
    QCOMPARE(answer("价 = 3"), QStringList({"show 价 = 3", "run shop.py"}));
    QVERIFY(desk.scene().saving().canvas_scene_to_py_complete());
    QCOMPARE(desk.read("shop.py"), "价 = 3");
    QCOMPARE(*read_text(backup_file_path(desk.host().state.up_res_path, desk.shop)), old_program);
    desk.scene().undo().undo();
    desk.scene().undo().undo();
    QVERIFY(desk.scene().saving().canvas_scene_to_py_complete());
    QCOMPARE(desk.read("shop.py"), old_program);
  }

  void what_the_agent_has_not_seen_is_replaced_only_when_the_user_agrees() {
    Desk desk;
    const auto answer = [&desk](const QString& code, const QString& target_text = {}) {
      return desk.take(JsonObject{{"answer_type", "new_code"}, {"new_code", code}},
                       {.content = {},
                        .target_file = desk.shop,
                        .target_text = target_text,
                        .asker = &desk.relay});
    };
    QVERIFY(answer("a = 1").contains("ask about shop.py"));
    desk.scene().edit().enter({desk.line(1), -1});
    desk.scene().edit().in_edit_text_item->insert_text("2");
    desk.agrees = false;
    QCOMPARE(answer("a = 3"), QStringList({"show a = 3", "ask about shop.py"}));
    QCOMPARE(desk.asked_for, &desk.relay);
    QCOMPARE(desk.scene().document().text(), "a = 12");

    QVERIFY(desk.scene().saving().canvas_scene_to_py_complete());
    desk.agrees = true;
    QVERIFY(answer("a = 3").contains("ask about shop.py"));
    QVERIFY(desk.scene().saving().canvas_scene_to_py_complete());
    QCOMPARE(*read_text(backup_file_path(desk.host().state.up_res_path, desk.shop)), "a = 12");
    change_text(desk.scene(), "a = 4");
    QCOMPARE(answer("a = 5", "a = 4"), QStringList({"show a = 5", "run shop.py"}));
  }

  void a_new_tool_gets_a_file_of_its_own_data() {
    QTest::addColumn<QString>("create_file_name");
    QTest::addColumn<QString>("file");
    const auto add = [](const char* name, const QString& create_file_name, const char* file) {
      QTest::newRow(name) << create_file_name << QString(file);
    };
    add("plain", "prices", "prices.py");
    add("with its ending", "prices.py", "prices.py");
    add("Chinese, with a blank", "价 格", "价 格.py");
    add("taken", "shop", "shop_1.py");
    add("none", "", "scraper_project.py");
    add("only an ending", ".py", "scraper_project.py");
    add("in another folder", "../prices", "scraper_project.py");
    add("a whole path", "/tmp/prices", "scraper_project.py");
    add("a path of another system", "C:\\prices", "scraper_project.py");
    add("hidden", ".prices", "scraper_project.py");
    add("two lines", "a\nb", "scraper_project.py");
    add("written backwards", "a\u202eb", "scraper_project.py");
    add("too long for a disk", QString(100, u'价'), "scraper_project.py");
  }
  void a_new_tool_gets_a_file_of_its_own() {
    QFETCH(QString, create_file_name);
    QFETCH(QString, file);
    Desk desk;
    const JsonObject answer{
        {"answer_type", "new_code"}, {"new_code", "a = 1"}, {"create_file_name", create_file_name}};
    const QStringList files = QDir(desk.folder.path()).entryList(QDir::Files);
    desk.agrees = false;
    QCOMPARE(desk.take(answer, {.content = {}, .target_file = desk.shop}),
             QStringList({"show a = 1", "ask about new " + file}));
    QCOMPARE(QDir(desk.folder.path()).entryList(QDir::Files), files);

    desk.agrees = true;
    QCOMPARE(desk.take(answer, {.content = {}, .target_file = desk.shop}),
             QStringList({"show a = 1", "ask about new " + file, "new tool", "run " + file}));
    QVERIFY(desk.scene().saving().canvas_scene_to_py_complete());
    QCOMPARE(desk.read(file), "a = 1");
    QCOMPARE(desk.read("shop.py"), old_program);
  }

  void a_deleted_tool_can_be_made_again() {
    Desk desk;
    for (const QString code : {"a = 1", "a = 1", "a = 2"}) {
      const JsonObject answer{
          {"answer_type", "new_code"}, {"new_code", code}, {"create_file_name", "news"}};
      QCOMPARE(desk.take(answer, {}),
               QStringList({"show " + code, "ask about new news.py", "new tool", "run news.py"}));
      QTRY_COMPARE(desk.read("news.py"), code);
      QVERIFY(QFile::remove(desk.path("news.py")));
    }
    QCOMPARE(desk.note(), "");
  }

  void a_program_always_gets_an_answer_data() {
    QTest::addColumn<bool>("agrees");
    QTest::addColumn<QString>("file_text");
    QTest::addColumn<Json>("answer");
    QTest::addColumn<QStringList>("events");
    const auto add = [](const char* name, bool agrees, const QByteArray& file_text,
                        const Json& answer, const QStringList& events) {
      QTest::newRow(name) << agrees << QString(file_text) << answer << events;
    };
    const JsonMember kind{"answer_type", "detail_page_analyze"};
    const JsonObject function{kind, {"function_str", new_function}};
    const QString gets_none =
        "program gets \"\" The server agent has sent no new function that works.";
    const QString gets_it = "program gets \"def extract_detail_page_info\" ";
    add("a new function", true, old_program, function,
        {"ask about shop.py", "write canvases", gets_it});
    add("refused", false, old_program, function, {"ask about shop.py", "program gets \"\" "});
    add("its file has none", true, "print(1)\n", function,
        {"ask about shop.py", "write canvases",
         gets_it + "The new function runs, but the file stays as it was. The function \"def "
                   "extract_detail_page_info\" was not found in the file."});
    add("another function", true, old_program, JsonObject{kind, {"function_str", "def f(): pass"}},
        {gets_none});
    add("half a function", true, old_program,
        JsonObject{kind, {"function_str", "def extract_detail_page_info(page):\n    return ("}},
        {gets_none});
    add("indented, as it would stand in a class", true, old_program,
        JsonObject{kind, {"function_str", "    def extract_detail_page_info(): pass"}},
        {gets_none});
    add("a method", true, old_program,
        JsonObject{kind, {"function_str", "class A:\n    def extract_detail_page_info(): pass"}},
        {gets_none});
    add("another kind", true, old_program,
        JsonObject{{"answer_type", "new_code"}, {"new_code", "a = 1"}}, {gets_none});
    add("an error", true, old_program, JsonObject{{"err info", "Too long."}},
        {"program gets \"\" Too long."});
  }
  void a_program_always_gets_an_answer() {
    QFETCH(bool, agrees);
    QFETCH(QString, file_text);
    QFETCH(Json, answer);
    QFETCH(QStringList, events);
    Desk desk;
    QVERIFY(write_file(desk.shop, file_text.toUtf8()));
    desk.agrees = agrees;
    QCOMPARE(desk.take(answer, desk.program_request()), events);
    const bool is_changed = events.last().endsWith("extract_detail_page_info\" ");
    const QString text = is_changed ? QString(new_function) + "print(1)\n" : file_text;
    QCOMPARE(desk.read("shop.py"), text);
    QTRY_COMPARE(desk.scene().document().text(), text);
  }

  void nobody_is_asked_for_a_program_that_has_been_stopped() {
    Desk desk;
    emit desk.relay.answered(function_answer, desk.program_request());
    desk.running_program.reset();
    QCOMPARE(desk.take(JsonObject{{"wait_for_new_code", 1}}, {}), QStringList("forget code"));
  }

  void a_program_whose_new_function_was_refused_asks_in_vain() {
    Desk desk;
    desk.agrees = false;
    const AgentRequest request = desk.program_request();
    desk.take(function_answer, request);
    QCOMPARE(desk.asked_for, request.asker);
    desk.events.clear();
    desk.answers.ask_for_function({"detail_page_analyze", "", desk.shop}, request.asker,
                                  request.program);
    QCOMPARE(desk.events, QStringList("program gets \"\" "));
  }

  void a_program_that_asks_goes_on_with_a_better_function() {
    PlayedStore store;
    Desk desk;
    desk.relay.set_up(store.config());
    const QString old_function = "def find_target_item_snippets_by_pattern(): pass\n";
    QVERIFY(write_file(desk.shop, ("#当前子爬虫任务描述: 价格\n" + old_function).toUtf8()));
    desk.answers.ask_for_function({"find_skulo", "<li>", desk.shop}, this,
                                  desk.program_request().program);
    QTRY_COMPARE(store.questions().size(), 1);
    const Result<Json> question = parse_json(store.questions()[0]);
    QStringList members;
    for (const auto& [key, value] : question->to_object())
      members += key + ": " + value.to_string();
    QCOMPARE(members.first(4), QStringList({"query: find_skulo", "question_type: find_skulo",
                                            "addtion_info: <li>", "org_task: 价格"}));

    const QString function_str = "def find_target_item_snippets_by_pattern(): return 1";
    store.answer(
        json_text(JsonObject{{"answer_type", "find_skulo"}, {"function_str", function_str}})
            .toUtf8());
    QTRY_COMPARE(desk.events.value(2),
                 "program gets \"def find_target_item_snippets_by_pattern\" ");
    QCOMPARE(desk.read("shop.py"), "#当前子爬虫任务描述: 价格\n" + function_str + '\n');
  }

  void a_program_gets_an_answer_when_none_will_come() {
    Desk desk;
    emit desk.relay.abandoned(desk.program_request());
    QCOMPARE(desk.events, QStringList("program gets \"\" "));

    UiText problem;
    desk.answers.ask_for_function(
        {"find_skulo", "", desk.shop}, this,
        [&problem](const QString&, const UiText& told) { problem = told; });
    QVERIFY(problem.english.contains("README"));
  }
};

const AddTest<AgentAnswersTest> add("agent_answers_test");
#include "agent_answers_test.moc"
