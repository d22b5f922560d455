#include "shell/agent_area.h"

#include <QInputDialog>

#include "assist/played_provider.h"
#include "assist/played_store.h"
#include "base/ordered_json.h"
#include "base/paths.h"
#include "browser/test_browser.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/search/scene_compare.h"
#include "canvas/search/scene_navigation.h"
#include "changed_variable.h"
#include "shell/ai_window.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/files/tool_panel.h"
#include "shell/files/tool_request.h"
#include "shell/test_host.h"
#include "test_registry.h"

namespace {

// A function, for each test has a home of its own.
QString tools() { return usual_scraper_folder(); }

QByteArray new_code(const QString& code, const JsonObject& more = {}) {
  JsonObject answer{{"answer_type", "new_code"}, {"new_code", code}};
  for (const auto& [key, value] : more) answer.set(key, value);
  return json_text(answer).toUtf8();
}
QByteArray answer_in_words(const QString& text) {
  return json_text(JsonObject{{"stage", "back_answer_for_show"}, {"answer", text}}).toUtf8();
}

constexpr char wrong_program[] =
    "def total(prices):\n"
    "    return sum(prices[1:])\n"
    "print(total([1, 2]))\n";
const QByteArray wants_run =
    json_text(
        JsonObject{{"answer_type", "simple_ask_before_run"},
                   {"stage", "ask_for_run"},
                   {"eval_expression_list", JsonArray{JsonArray{2, JsonArray{"len(prices)"}}}}})
        .toUtf8();

// A window with a server agent and without a model.
struct AgentTestWindow : AiWindow {
  explicit AgentTestWindow(const PlayedStore& store) : AiWindow("relay.txt", store.relay_file()) {
    wait_for_relay();
  }
  void start_with(const TestBrowser& browser) {
    BrowserPlaces places;
    places.scraper_folder = tools();
    places.port = browser.port();
    window.reset();
    window = std::make_unique<MainWindow>(folder.filePath("resources"), project, places);
    window->set_size_800();
    wait_for_relay();
  }
  void wait_for_relay() const {
    show_area();
    QTRY_VERIFY(area().first_canvas_view()->empty_text.startsWith("Click “Ask Ai”"));
  }

  void create(const QString& question) const {
    auto* request = window->findChild<ToolRequest*>();
    request->input_field->setText(question);
    request->create_button->click();
  }
  // In a note of the AI area.
  QPushButton* answer_button(const QString& text) const {
    for (const NoteBar* note : window->findChildren<NoteBar*>())
      for (QPushButton* button : note->findChildren<QPushButton*>())
        if (button->text() == text && button->isVisible()) return button;
    return nullptr;
  }
  QPushButton* tool(const QString& name) const {
    for (QPushButton* button : window->findChild<ToolPanel*>()->findChildren<QPushButton*>())
      if (button->text() == name) return button;
    return nullptr;
  }
  QString output() const { return console() ? console()->toPlainText() : QString(); }

  CanvasScene& open_wrong_program() const {
    if (!write_file(path("boats.py"), wrong_program)) qFatal("no disk");
    open("boats.py");
    return *view()->canvas_scene();
  }
  void rename(const QString& old_name, const QString& name) const {
    QTRY_VERIFY(row(old_name));
    choose(old_name, "rename 26");
    auto* dialog = window->findChild<QInputDialog*>();
    dialog->setTextValue(name);
    dialog->accept();
    QTRY_VERIFY(row(name));
  }
  // The agent has the open file and the question, and wants to see a run.
  void describe_fault(PlayedStore& store) const {
    press("Run&&Debug");
    QTRY_VERIFY(dialog());
    dialog()->findChild<QDialogButtonBox*>()->buttons().first()->click();  // the open file
    QTRY_VERIFY(dialog() && dialog()->findChild<QTextEdit*>());
    give("Wrong sum");
    QTRY_COMPARE(store.questions().size(), 1);
    store.answer(R"({"answer_type": "file_content"})");
    QTRY_COMPARE(store.questions().size(), 2);
    store.answer(wants_run);
  }
  // What a run has told, with the next question.
  static Json told(PlayedStore& store, qsizetype question) {
    if (!QTest::qWaitFor([&] { return store.questions().size() > question; }, 20'000))
      qFatal("nothing told");
    return parse_json(store.questions()[question]).value_or({});
  }
};

struct OpeningHost : TestHost {
  using TestHost::TestHost;

  void open_py_file(const QString& path, const std::function<void(CanvasWidget*)>&) override {
    opened_file = path;
  }
  QList<CanvasWidget*> canvas_widgets() override { return canvases; }

  QString opened_file;
  QList<CanvasWidget*> canvases;
};

// An AI area without the rest of the window.
struct LoneArea {
  LoneArea() { window.setCentralWidget(new CanvasMdiArea({})); }

  void press(const QString& text) const {
    for (QPushButton* button : window.findChildren<QPushButton*>())
      if (button->text() == text) return button->click();
    QFAIL("no such button");
  }

  QMainWindow window;
  OpeningHost host{window};
  const QTemporaryDir folder;
  const MainMenuBar menu_bar{host.state};
  NameDialog name_dialog{window, host.state};
  AiArea area{window, menu_bar, host, host.messenger, name_dialog, folder.path()};
  BottomDocks docks{window, menu_bar, host};
  AgentArea agent_area{host, area, docks, folder.path()};
  DebugAgentWindow& dialogs = agent_area;
};

}  // namespace

class AgentAreaTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { home_ = std::make_unique<EmptyHome>(); }

  void makes_a_tool_that_is_asked_for_in_words() {
    PlayedStore store;
    AgentTestWindow window(store);
    window.create("greet me");
    QTRY_VERIFY(window.toast().startsWith("Not yet open"));
    window.create("@一个爬虫，greets me");
    QTRY_COMPARE(store.questions().size(), 1);
    const Json question = parse_json(store.questions()[0]).value_or({});
    QCOMPARE(question["merged_text"], "@一个爬虫，greets me");
    QCOMPARE(question["question_type"], "new_code");
    QCOMPARE(window.text(), "@一个爬虫，greets me");

    window.open("boats.py");
    window.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(window.window.get()));
    window.type("x", 3);
    window.window->findChild<QDockWidget*>("AiArea")->hide();
    store.answer(new_code("print('Ahoy')\n", {{"create_file_name", "greet"}}));
    QTRY_VERIFY(window.answer_button("Run"));
    QTest::keyClicks(window.window->focusWidget(), "y");
    QVERIFY(!QFileInfo::exists(tools() + "/greet.py"));
    window.press("Clear");  // the question stays
    window.answer_button("Run")->click();
    QTRY_VERIFY(window.output().startsWith("Ahoy\n"));
    QTest::keyClicks(window.window->focusWidget(), "z");
    QVERIFY(window.TestWindow::text().contains("return 1xyz"));
    QCOMPARE(read_file(tools() + "/greet.py").value_or({}), "print('Ahoy')\n");
    QTRY_VERIFY(window.tool("greet"));

    window.restart();
    QTRY_VERIFY(window.tool("greet"));
    window.tool("greet")->click();
    QTRY_VERIFY(window.output().startsWith("Ahoy\n"));
  }

  void answers_in_words_and_changes_no_file_by_itself() {
    PlayedStore store;
    AgentTestWindow window(store);
    window.open("boats.py");
    CanvasScene& boats = *window.view()->canvas_scene();
    window.choose("Vibe Coding");
    window.show_area();
    window.ask("Why?");
    QVERIFY(window.is_enabled("Ask Ai"));
    store.answer(answer_in_words("Because."));
    QTRY_COMPARE(window.text(), "Why?\n\nAi answer:\nBecause.");

    window.press("Clear");
    window.ask("Better?");
    const QString old_code = "class Boat:\n    def sail(self):\n        return 1\n";
    const QString code = QString(old_code).replace('1', "'''\n```\n'''");
    store.answer(new_code(code));
    QTRY_VERIFY(window.answer_button("Compare"));
    QVERIFY(window.text().startsWith("Better?\n\nAi answer:\n```python\nclass Boat:"));
    window.answer_button("Compare")->click();
    QTRY_VERIFY(boats.compare().in_compare_content());
    boats.saving().write_now();
    QVERIFY(boats.saving().finish_writing());
    QCOMPARE(read_file(window.path("boats.py")).value_or({}), old_code.toUtf8());
    boats.compare().accept_diff_info_all();
    QTRY_COMPARE(read_file(window.path("boats.py")).value_or({}), code.toUtf8());
  }

  void vibe_coding_needs_the_agent_and_all_else_the_chosen_model() {
    PlayedStore store;
    const PlayedProvider provider({PlayedProvider::silence()});
    AgentTestWindow window(store);
    const QByteArray address = "gemini " + provider.address().toUtf8();
    QVERIFY(write_file(window.resources + "/ai_addresses.txt", address));
    window.choose_model("gemini-2.5-pro", "K");
    window.ask("First?");
    QTRY_COMPARE(store.questions().size(), 1);
    QCOMPARE(provider.requests().size(), 0);
    store.answer(R"({"err info": "No."})");
    QTRY_VERIFY(window.answer_button("Close"));
    window.answer_button("Close")->click();
    QVERIFY(!window.answer_button("Close"));

    window.ask("Again?");
    QTRY_COMPARE(store.questions().size(), 2);
    store.answer(R"({"err info": "No."})");
    QTRY_VERIFY(window.answer_button("Close"));
    window.choose("Vibe Coding");
    window.ask("Second?");
    QVERIFY(!window.answer_button("Close"));  // it was about another question
    QTRY_COMPARE(provider.requests().size(), 1);
    QCOMPARE(store.questions().size(), 2);
  }

  void tells_why_the_relay_cannot_be_used() {
    AiWindow window("relay.txt", "endpoint here\n");
    QTRY_VERIFY(window.toast().contains("relay.txt"));
  }

  void a_task_goes_to_the_agent_as_the_user_confirms_it() {
    PlayedStore store;
    LoneArea test;
    test.area.relay.set_up(store.config());
    test.area.vibe_task_to_fuwuqi("Sail");
    auto* field = test.window.findChild<QTextEdit*>();
    QCOMPARE(field->toPlainText(), "Sail");
    field->append("faster");
    test.press("Finish");
    QTRY_COMPARE(store.questions().size(), 1);
    QVERIFY(store.questions()[0].startsWith(
        R"({"query": "vibe_coding", "merged_text": "Sail\nfaster", )"));
  }

  void code_is_compared_with_the_file_for_which_it_was_asked() {
    LoneArea test;
    test.area.receive_new_code(
        "a = 1\n", {.content = {}, .question = "Why?", .target_file = "/far/boats.py"}, true);
    test.press("Compare");
    QCOMPARE(test.host.opened_file, "/far/boats.py");
    test.area.forget_new_code();
    QCOMPARE(test.area.new_code_from_ai(), "");
  }

  void code_that_was_forgotten_is_not_compared() {
    LoneArea test;
    test.area.dock.show_text("He writes");
    CanvasScene& scene = test.area.dock.scene();
    scene.first_canvas_view()->setFocus();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(1), -1});
    test.area.receive_new_code("a = 1\n", {.content = {}, .question = "Why?"}, true);
    test.area.forget_new_code();
    test.press("Show");
    for (const QPushButton* button : test.window.findChildren<QPushButton*>())
      QVERIFY(button->text() != "Compare");
  }

  void questions_to_the_user_go_when_nobody_needs_an_answer() {
    PlayedStore store;
    AgentTestWindow window(store);
    store.be("away");
    window.create("一个普通问题，why?");
    QTRY_VERIFY(window.answer_button("try again"));
    store.be("well");
    store.answer(new_code("print('Ahoy')\n"));
    window.create("@一个爬虫，greets me");
    QTRY_VERIFY(window.answer_button("Run"));
    QVERIFY(!window.answer_button("try again"));
    window.window->close();
    window.window.reset();
    QCOMPARE(QDir(tools()).entryList(QDir::Files), QStringList());
  }

  void questions_can_be_read_in_a_low_window() {
    LoneArea test;
    test.window.resize(800, 410);
    test.window.show();
    const QString question = "Run " + QString("long_name_").repeated(15) + "? You are asked once.";
    bool is_answered = false;
    test.area.dock.notes.ask(
        ui_text(question, ""), ui_text("Run", ""), ui_text("Cancel", ""),
        [&](bool) { is_answered = true; }, &test.area);
    test.area.dock.notes.tell(ui_text("Something else.", ""));
    const QList<NoteBar*> notes = test.window.findChildren<NoteBar*>();
    QCOMPARE(notes.size(), 2);
    QVERIFY(!notes[0]->isVisible() && notes[1]->isVisible());
    test.press("Close");
    QTRY_VERIFY(notes[0]->isVisible());
    const auto* label = notes[0]->findChild<QLabel*>();
    QTRY_VERIFY(label->height() >= label->heightForWidth(label->width()));
    QVERIFY(label->minimumSizeHint().width() <= label->width());

    auto* run_button = notes[0]->findChild<QPushButton*>();
    const QPointF place = run_button->rect().center();
    QMouseEvent second_click(QEvent::MouseButtonDblClick, place, run_button->mapToGlobal(place),
                             Qt::LeftButton, Qt::LeftButton, {});
    QApplication::sendEvent(run_button, &second_click);  // the first has closed the other note
    QTest::mouseRelease(run_button, Qt::LeftButton);
    QVERIFY(!is_answered);
    QTest::mouseClick(run_button, Qt::LeftButton);
    QVERIFY(is_answered);
  }

  void a_fault_is_found_by_a_run() {
    PlayedStore store;
    AgentTestWindow window(store);
    CanvasScene& boats = window.open_wrong_program();
    window.choose("Vibe Coding");
    window.describe_fault(store);
    QTRY_VERIFY(window.answer_button("Run"));
    window.answer_button("Run")->click();
    QTRY_VERIFY(window.output().startsWith("2\n[Finished"));
    window.press("Run Done");
    const Json run = AgentTestWindow::told(store, 2);
    QCOMPARE(run["printed_info"], "2\n");
    QVERIFY(run["eval_info"].to_string().endsWith("@1: 2"));
    QVERIFY(!window.answer_button("Run"));

    const QString code = QString(wrong_program).remove("[1:]");
    store.answer(new_code(code));
    QTRY_VERIFY(window.answer_button("Compare"));
    window.answer_button("Compare")->click();
    QTRY_VERIFY(boats.compare().in_compare_content());
    boats.compare().accept_diff_info_all();
    QTRY_COMPARE(read_file(window.path("boats.py")).value_or({}), code.toUtf8());
  }

  void the_file_with_the_fault_can_be_renamed() {
    PlayedStore store;
    AgentTestWindow window(store);
    const CanvasScene& boats = window.open_wrong_program();
    window.choose("Vibe Coding");
    window.describe_fault(store);
    QTRY_VERIFY(window.answer_button("Run"));
    window.rename("boats.py", "ships.py");
    window.answer_button("Run")->click();
    QTRY_VERIFY(window.output().startsWith("2\n[Finished"));
    window.rename("ships.py", "ferries.py");
    window.press("Run Done");
    QCOMPARE(AgentTestWindow::told(store, 2)["printed_info"], "2\n");
    window.rename("ferries.py", "fleet.py");
    store.answer(new_code(QString(wrong_program).remove("[1:]")));
    QTRY_VERIFY(window.answer_button("Compare"));
    window.rename("fleet.py", "yachts.py");
    QCOMPARE(window.answer_button("Compare")->parentWidget()->toolTip(), "Compares with yachts.py");
    window.answer_button("Compare")->click();
    QTRY_VERIFY(boats.compare().in_compare_content());
  }

  void vibe_coding_goes_on_until_the_fault_is_gone() {
    PlayedStore store;
    AgentTestWindow window(store);
    window.open_wrong_program();
    window.describe_fault(store);
    QCOMPARE(AgentTestWindow::told(store, 2)["printed_info"], "2\n");
    store.answer(new_code(QString(wrong_program).replace("1:", "2:")));
    QTRY_VERIFY(window.answer_button("Run"));
    QCOMPARE(read_file(window.path("boats.py")).value_or({}), wrong_program);
    window.answer_button("Run")->click();
    QCOMPARE(AgentTestWindow::told(store, 3)["printed_info"], "0\n");
    window.rename("boats.py", "ships.py");
    store.answer(new_code(QString(wrong_program).remove("[1:]")));  // he has agreed
    QCOMPARE(AgentTestWindow::told(store, 4)["printed_info"], "3\n");
    store.answer(answer_in_words("It was the slice."));
    QTRY_VERIFY(window.AiWindow::text().endsWith("It was the slice."));
    QVERIFY(!window.answer_button("Run"));
  }

  void a_step_of_the_agent_stays_until_the_next_one() {
    LoneArea test;
    test.window.resize(800, 800);
    test.window.show();
    QLineEdit elsewhere(&test.window);
    elsewhere.show();
    elsewhere.setFocus();
    QStringList chosen;
    const auto choice = [&chosen](const QString& name) {
      return DebugStep::Choice{ui_text(name, ""), [&chosen, name] { chosen += name; }};
    };
    const auto notes = [&test] { return test.window.findChildren<NoteBar*>().size(); };
    test.dialogs.show_step({ui_text("Run it.", ""), {choice("Run"), choice("Leave")}});
    QCOMPARE(test.window.focusWidget(), &elsewhere);
    test.dialogs.show_question("Why?");
    test.press("Clear");
    test.press("Run");
    QCOMPARE(chosen, QStringList{"Run"});
    QCOMPARE(notes(), 1);

    test.dialogs.show_step({ui_text("Once more.", ""), {choice("Run again"), choice("Leave")}});
    QTRY_COMPARE(notes(), 1);
    test.press("Run again");
    QCOMPARE(chosen, QStringList({"Run", "Run again"}));
    test.dialogs.show_step({});
    QTRY_COMPARE(notes(), 0);
  }

  void many_choices_leave_the_area_as_narrow_as_it_was() {
    LoneArea test;
    test.area.dock.show_text("Why?");
    test.window.show();
    const QWidget& area = *test.window.findChild<QDockWidget*>("AiArea");
    const int least_width = area.minimumSizeHint().width();
    const DebugStep::Choice choice{ui_text("Go on without a run", ""), {}};
    test.dialogs.show_step({ui_text("Run it.", ""), QList<DebugStep::Choice>(5, choice)});
    test.window.resizeDocks({test.window.findChild<QDockWidget*>("AiArea")}, {least_width},
                            Qt::Horizontal);
    QTRY_COMPARE(area.width(), least_width);
    const auto* note = test.window.findChild<NoteBar*>();
    const auto* text = note->findChild<QLabel*>();
    for (const QPushButton* button : note->findChildren<QPushButton*>()) {
      QTRY_VERIFY(note->rect().contains(button->geometry()));
      QTRY_VERIFY(button->y() > text->geometry().bottom());
      QVERIFY(button->width() >= button->minimumSizeHint().width());
    }
  }

  void offers_what_the_user_has_begun_to_ask_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("question");
    QTest::newRow("nothing") << ""
                             << "";
    QTest::newRow("no answer yet") << "\n  a = 1\n\nWhy?\n"
                                   << "  a = 1\n\nWhy?";
    QTest::newRow("answered") << "Why?\n\nAi answer:\nSo."
                              << "";
    QTest::newRow("the next one") << "Why?\n\nAi answer:\nSo.\n\nMy question:\n\nAnd how?\nWhen?"
                                  << "And how?\nWhen?";
  }
  void offers_what_the_user_has_begun_to_ask() {
    LoneArea test;
    QFETCH(QString, text);
    test.area.dock.show_text(text);
    QTEST(test.dialogs.written_question(), "question");
  }

  void what_the_agent_asks_for_comes_once() {
    LoneArea test;
    test.window.show();
    const auto titles = [&test] {
      QStringList shown;
      for (const QDialog* dialog : test.window.findChildren<QDialog*>())
        if (dialog->isVisible()) shown += dialog->windowTitle();
      return shown;
    };
    for (const QString title : {"Choose", "It has changed"})
      test.dialogs.choose_file_for_debug_agent(ui_text(title, ""), {}, {});
    QCOMPARE(titles(), QStringList{"It has changed"});

    QStringList given;
    const auto take = [&given](const GivenQuestion& question) { given += question.question; };
    test.dialogs.show_debug_agent_dialog({.question = "Why"}, take);
    test.window.findChild<QTextEdit*>()->insertPlainText("Say: ");
    test.dialogs.show_debug_agent_dialog({.question = "Why"}, take);
    QCOMPARE(titles().size(), 2);
    test.press("Finish");
    QCOMPARE(given.size(), 1);
    QVERIFY(given[0].contains("Say: "));
    // The last one is not deleted yet, and the next one is about another file.
    for (const QString file : {"boats.py", "tides.py"}) {
      test.dialogs.show_debug_agent_dialog({.trace_target_file = file}, take);
      QCOMPARE(titles().size(), 2);
    }
    QCOMPARE(given.size(), 1);
  }

  void offered_functions_can_be_looked_at_in_their_file() {
    LoneArea test;
    test.window.show();
    CanvasWidget boats(test.host);
    CanvasWidget other(test.host);
    for (CanvasWidget* canvas : {&boats, &other})
      canvas->canvas_scene()->create_canvas_scene_content_from_py("a = 1\ndef sail():\n    pass\n");
    boats.widget_file_path = "/far/boats.py";
    test.host.canvases = {&boats, &other};
    test.docks.project_runner.trace.agent.source_code_info.file = "/far/boats.py";
    test.dialogs.input_function_lines_dialog({}, {{{2, "sail"}}, {}}, {});
    QCOMPARE(test.host.opened_file, "/far/boats.py");
    test.press("sail 2");
    QVERIFY(boats.canvas_scene()->navigation().matched_item_need_show);
    QVERIFY(!other.canvas_scene()->navigation().matched_item_need_show);
  }

  void a_running_program_gets_a_better_function() {
    const QString program = R"(def find_target_item_snippets_by_pattern(page):
    return "none"

print("IDE ask for find_skulo", "3 prices", flush=True)
better = ""
while (line := input()) != "---END_OF_MESSAGE---":
    better += line + "\n"
exec(better)
print(find_target_item_snippets_by_pattern(""))
)";
    const QString better =
        "def find_target_item_snippets_by_pattern(page):\n    return \"three\"\n";
    QVERIFY(QDir().mkpath(tools()));
    QVERIFY(write_file(tools() + "/prices.py", program.toUtf8()));
    PlayedStore store;
    const TestBrowser browser;
    AgentTestWindow window(store);
    window.start_with(browser);
    QTRY_VERIFY(window.tool("prices"));
    window.drop(QDir(window.project).relativeFilePath(tools() + "/prices.py"));
    QTRY_VERIFY(window.view());
    window.tool("prices")->click();
    QTRY_COMPARE(store.questions().size(), 1);
    const Json question = parse_json(store.questions()[0]).value_or({});
    QCOMPARE(question["query"], "find_skulo");
    QCOMPARE(question["addtion_info"], "3 prices");
    store.answer(
        json_text(JsonObject{{"answer_type", "find_skulo"}, {"function_str", better}}).toUtf8());
    QTRY_VERIFY(window.answer_button("Run"));
    window.answer_button("Run")->click();
    QTRY_VERIFY(window.output().contains("\nthree\n[Finished, exit code 0]"));
    QTRY_VERIFY(window.TestWindow::text().startsWith(better));
  }

 private:
  std::unique_ptr<EmptyHome> home_;
};

const AddTest<AgentAreaTest> add("agent_area_test");
#include "agent_area_test.moc"
