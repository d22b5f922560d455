#include "assist/debugging/debug_agent.h"

#include "assist/debugging/run_information.h"
#include "assist/played_store.h"
#include "base/files.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

namespace {

constexpr char program[] =
    "def total(prices):\n"
    "    return sum(prices[1:])\n"
    "print(total([1, 2]))\n";

const JsonObject wants_run{
    {"answer_type", "simple_ask_before_run"},
    {"stage", "ask_for_run"},
    {"eval_expression_list", JsonArray{JsonArray{"2", JsonArray{"prices"}}}}};
constexpr char no_file[] =
    "No file uploaded or the server was restarted, please upload file first.";
const JsonObject words{{"stage", "back_answer_for_show"}, {"answer", "It begins at 1."}};

QString path_text(const QString& path) { return QFileInfo(path).fileName(); }

// The agent with a user who answers each dialog at once, and notes what he sees.
class DebugDesk : public TestCanvas, private AgentWindow, private DebugAgentWindow {
 public:
  DebugDesk() {
    host().state.vibe_coding = false;
    if (!write_file(file, program)) qFatal("no disk");
    relay.set_up(store.config());
    QObject::connect(&relay, &ServerRelay::answered, &agent, &DebugAgent::process_fuwuqi_info);
  }

  // The next request, without what the relay adds.
  JsonObject next_request() {
    QSignalSpy sent(&relay, &ServerRelay::message_sent);
    while (store.questions().size() <= requests_)
      if (!sent.wait(10'000)) qFatal("no request");
    JsonObject request = parse_json(store.questions()[requests_++]).value_or({}).to_object();
    for (const char* added : {"vibe_coding", "person_interval", "language", "id"})
      request.remove(added);
    return request;
  }
  // Until it has been taken.
  void answer(const Json& answer) {
    QSignalSpy answered(&relay, &ServerRelay::answered);
    store.answer(json_text(answer).toUtf8());
    if (!answered.wait(10'000)) qFatal("no answer taken");
  }
  // The user has described a fault in a file with this text, and the agent knows both.
  void begin(const QByteArray& text = program) {
    if (!write_file(file, text)) qFatal("no disk");
    agent.debug_agent();
    next_request();
    answer(JsonObject{{"answer_type", "file_content"}});
    if (text.size() <= most_characters_at_once) next_request();
    take_events();
  }
  void choose(const QString& text) {
    for (const DebugStep::Choice& choice : step.choices)
      if (choice.text.english == text) return DebugStep::Choice(choice).take();
    qFatal("no choice %s", qPrintable(text));
  }
  QStringList take_events() { return std::exchange(events, {}) + std::exchange(messages, {}); }

  QTemporaryDir folder;
  const QString file = folder.filePath("shop.py");
  QStringList events;
  DebugStep step;
  GivenQuestion fault{.question = "Wrong sum", .additional_info = "One is missing"};
  std::function<void(const GivenQuestion&)> describe;  // later, without a fault

  QByteArray text_meanwhile;  // that the file gets while the user describes the fault

  DebugAgentState state;
  TraceTargets targets;
  RunRecords run;
  CodeIndexHolder analyzer;
  PlayedStore store;
  ServerRelay relay{host().state,
                    [](const auto&...) { qFatal("nothing to ask"); },
                    {.pause = std::chrono::milliseconds(10)}};
  DebugAgent agent{relay, host(), *this, *this, {state, targets, run, analyzer}};

 private:
  void tell(const UiText& text) override { events += "tell " + text.english; }
  void show_answer(const QString& text, const AgentRequest& request) override {
    events += request.question + ": " + text;
  }
  void show_new_code(const QString&, const AgentRequest&, bool) override {}
  void forget_new_code() override {}
  void tool_made() override {}
  void run_target(const QString& path) override {
    events += "run " + path_text(path);
    targets.runed_times = true;
    run.target_file = path;
    run.is_told = false;
  }
  void write_canvases(const std::function<void()>& written) override { written(); }

  void show_step(const DebugStep& shown) override { step = shown; }
  QString show_question(const QString& question) override { return question; }
  QString written_question() override { return {}; }
  void choose_file_for_debug_agent(const UiText& window_title, const QString& path,
                                   const std::function<void(const QString&)>& chosen) override {
    events += window_title.english + path_text(path);
    if (std::exchange(fault.wants_other_file, false)) return chosen({});  // thinks better of it
    if (QFile::exists(file)) chosen(file);
  }
  void show_debug_agent_dialog(const DebugQuestion& question,
                               const std::function<void(const GivenQuestion&)>& given) override {
    events +=
        "What is wrong in " + path_text(question.trace_target_file) + "? " + question.question;
    describe = given;
    if (!text_meanwhile.isEmpty() && !write_file(file, std::exchange(text_meanwhile, {})))
      qFatal("no disk");
    if (!fault.question.isEmpty()) given(fault);
  }
  void input_function_lines_dialog(const UiText& labeltext, const OfferedLines& lines,
                                   const GivenLineRange& given) override {
    events += labeltext.english + " " + text_of(lines);
    if (!given("1", "2, x")) given("1", "2, 3");
  }
  void select_function_lines_dialog(const OfferedLines& lines,
                                    const GivenSelection& given) override {
    events += text_of(lines);
    given(selection);
  }
  void clear_handle_input_trace_info() override { events += "untick"; }

  static QString text_of(const OfferedLines& lines) {
    QStringList texts;
    for (const auto& [line, name] : lines.functions) texts += name + QString::number(line);
    return texts.join(' ');
  }

 public:
  std::optional<SelectedLines> selection;

 private:
  qsizetype requests_ = 0;
};

}  // namespace

class DebugAgentTest : public QObject {
  Q_OBJECT
 private slots:
  void asks_about_a_file_and_follows_its_runs() {
    DebugDesk desk;
    desk.agent.debug_agent();
    QCOMPARE(
        desk.next_request(),
        JsonObject({{"query", "file_content"}, {"file_content", program}, {"renew_ask_ai", 0}}));
    QCOMPARE(desk.take_events(),
             QStringList({"Choose aim file to Debug", "What is wrong in shop.py? ",
                          "The trace_target_file has been specified."}));
    desk.answer(JsonObject{{"answer_type", "file_content"}, {"message_for_show", "Thanks."}});
    QCOMPARE(desk.next_request(), JsonObject({{"query", "simple_ask_before_run"},
                                              {"question_type", "simple_ask_before_run"},
                                              {"question_for_debug_agent", "Wrong sum"},
                                              {"running_mode", 1},
                                              {"some_codes", "One is missing"},
                                              {"should_restart", 0}}));
    QCOMPARE(desk.take_events(), QStringList("tell Thanks."));

    desk.answer(wants_run);
    QVERIFY(desk.step.text.english.startsWith("Please run the program once"));
    QCOMPARE(desk.take_events(), QStringList("untick"));
    desk.agent.try_ask_ai_for_other_possibilities();
    desk.agent.upload_debug_result();
    QCOMPARE(desk.take_events(),
             QStringList({"This operation will be ignored because it is waiting for the previous "
                          "run to finish.",
                          "You haven't run the program yet."}));
    desk.choose("Run");
    QCOMPARE(desk.take_events(), QStringList("run shop.py"));
    desk.choose("Run Done");
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
    QCOMPARE(desk.step.text, UiText());
    // Whatever the answer is, the user's next runs are his own.
    QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::ValuesTold);

    desk.answer(words);
    QCOMPARE(desk.take_events(), QStringList("Wrong sum: It begins at 1."));
    desk.fault = {};
    desk.agent.try_ask_ai_for_other_possibilities();
    QCOMPARE(desk.take_events(),
             QStringList("What is wrong in shop.py? The problem does not seem to be solved"));
    desk.fault = {.question = " ", .additional_info = "Look again"};
    desk.agent.try_ask_ai_for_other_possibilities();
    QCOMPARE(desk.next_request()["addtion_info"],
             "The problem does not seem to be solved\nLook again");
  }

  void a_file_is_sent_again_when_the_agent_does_not_know_it_as_it_is() {
    DebugDesk desk;
    desk.begin();
    QVERIFY(write_file(desk.file, "print(3)\n"));
    desk.agent.debug_agent();
    QCOMPARE(desk.next_request()["file_content"], "print(3)\n");
    QCOMPARE(desk.take_events().first(),
             "The debug file content has changed. Please re-upload to update.shop.py");
    desk.answer(JsonObject{{"answer_type", "file_content"}});
    desk.next_request();
    desk.answer(wants_run);
    desk.choose("Run");
    desk.choose("Run Done");
    desk.next_request();
    desk.answer(JsonObject{{"answer_type", "new_code"}, {"new_code", "print(4)"}});
    QVERIFY(write_file(desk.file, "print(4)\n"));
    desk.agent.upload_debug_result();
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
    desk.answer(words);
    desk.agent.try_ask_ai_for_other_possibilities();
    QCOMPARE(desk.next_request()["file_content"], "print(4)\n");
    desk.answer(JsonObject{{"answer_type", "file_content"}});
    QCOMPARE(desk.next_request()["query"], "simple_ask_according_to_last_answer");
    desk.answer(wants_run);
    desk.choose("Run");
    QVERIFY(write_file(desk.file, "\nprint(3)\n"));
    desk.take_events();
    desk.choose("Run Done");
    QCOMPARE(desk.next_request()["file_content"], "\nprint(3)\n");
    QCOMPARE(desk.take_events().value(1), "What is wrong in shop.py? Wrong sum");
    for (const char* error : {no_file, "Too long."}) {  // the second comes for the file itself
      desk.take_events();
      desk.answer(JsonObject{{"err info", error}});
      QVERIFY(desk.take_events().isEmpty());
      QVERIFY(desk.step.text.english.endsWith("\nError will make analysis process stop."));
      desk.choose("Choose File");
      QCOMPARE(desk.next_request()["query"], "file_content");
      QCOMPARE(desk.take_events()[1], "What is wrong in shop.py? Wrong sum");
    }
    desk.answer(JsonObject{{"answer_type", "file_content"}});
    desk.next_request();
    desk.answer(JsonObject{{"err info", "Too long."}});
    QCOMPARE(desk.take_events(),
             QStringList("tell Too long.\nError will make analysis process stop."));

    QVERIFY(QFile::remove(desk.file));
    desk.fault = {};
    desk.agent.debug_agent();
    QTRY_VERIFY(!desk.events.isEmpty());
    QCOMPARE(desk.events.first(),
             "Failed to find or an error occurred while reading the debug file.");
  }

  void a_file_that_the_user_leaves_on_its_way_is_sent_again() {
    DebugDesk desk;
    QVERIFY(write_file(desk.file, program + QByteArray(most_characters_at_once, '#')));
    desk.agent.debug_agent();
    desk.next_request();
    QTRY_VERIFY(!desk.step.choices.isEmpty());
    desk.choose("Leave");
    desk.agent.debug_agent();
    QCOMPARE(desk.next_request()["query"], "file_content");
  }

  void an_answer_to_the_file_is_none_to_the_question() {
    DebugDesk desk;
    desk.begin();
    desk.answer(JsonObject{{"answer_type", "file_content"}});  // it was sent twice
    desk.store.say(json_text(words).toUtf8());
    QTRY_COMPARE(desk.events, QStringList("Wrong sum: It begins at 1."));
  }

  void a_file_that_has_not_arrived_is_asked_for_again() {
    DebugDesk desk;
    const GivenQuestion fault = std::exchange(desk.fault, {});
    desk.agent.debug_agent();
    desk.next_request();
    desk.relay.give_up();
    QTRY_COMPARE(desk.state.source_code_info.file, "");
    desk.take_events();
    desk.describe(fault);
    QCOMPARE(desk.next_request()["query"], "file_content");
    QCOMPARE(desk.take_events().mid(0, 2),
             QStringList({"Choose aim file to Debug", "What is wrong in shop.py? Wrong sum"}));
  }

  void a_file_that_changes_while_the_question_is_written_is_sent_anew() {
    DebugDesk desk;
    desk.begin();
    desk.text_meanwhile = "print(3)\n";
    desk.agent.debug_agent();
    QCOMPARE(desk.next_request()["file_content"], "print(3)\n");
    desk.answer(JsonObject{{"answer_type", "file_content"}});
    QCOMPARE(desk.next_request()["question_for_debug_agent"], "Wrong sum");
  }

  void with_vibe_coding_runs_begin_and_are_told_by_themselves() {
    DebugDesk desk;
    desk.host().state.vibe_coding = true;
    desk.begin();
    desk.answer(wants_run);
    QCOMPARE(desk.take_events(), QStringList("run shop.py"));
    QVERIFY(desk.step.text.english.contains("watches shop.py run"));
    desk.agent.runs.take_ended_run();
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
    desk.agent.runs.take_ended_run();  // it has been told
    desk.answer(JsonObject{{"answer_type", "new_code"}, {"new_code", "print(3)"}});

    desk.agent.runs.watch_new_code("tool.py");
    QCOMPARE(desk.step.text, UiText());
    desk.state.path_info_store = "The old code turned away.";
    desk.agent.runs.watch_new_code(desk.file);
    QVERIFY(!desk.targets.runed_times);
    desk.targets.runed_times = true;
    desk.run.is_told = false;
    desk.agent.runs.take_ended_run();
    const JsonObject report = desk.next_request();
    QCOMPARE(report["message_type"], "update_run_info");
    QCOMPARE(report["path_info_store"], "");
  }

  void a_module_is_watched_in_the_program_that_uses_it() {
    DebugDesk desk;
    desk.host().state.vibe_coding = true;
    desk.begin();
    desk.analyzer.all_functions = {{{1, 2}}};
    desk.answer(wants_run);
    desk.agent.runs.take_ended_run();
    QVERIFY(desk.step.text.english.startsWith("No function of shop.py was called."));
    desk.run.collect_call_list_set = {1};
    desk.choose("Run Done");
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");

    desk.host().state.vibe_coding = false;
    desk.answer(wants_run);
    desk.run.collect_call_list_set.clear();
    desk.choose("Run");
    desk.choose("Run Done");
    QTRY_VERIFY(desk.step.text.english.startsWith("No function of shop.py was called."));
    desk.choose("Run Done");  // there is nothing else to run
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
  }

  void a_run_is_told_once() {
    DebugDesk desk;
    desk.begin();
    desk.answer(wants_run);
    desk.choose("Run");
    desk.take_events();
    desk.agent.upload_debug_result();
    desk.agent.upload_debug_result();  // a double click
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
    desk.agent.upload_debug_result();
    QTRY_VERIFY(!desk.messages.isEmpty());
    QVERIFY(desk.messages[0].contains("waiting for the answer to the last question"));
    desk.run.is_told = false;  // he has run the program again
    desk.agent.upload_debug_result();
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
  }

  void a_run_that_tells_of_itself_waits_for_what_the_user_has_asked() {
    DebugDesk desk;
    desk.host().state.vibe_coding = true;
    desk.begin();
    desk.answer(wants_run);
    desk.relay.send_dict_info_to_fuwuqi({.content = {{"query", "ask_ai_from_text"}}});
    desk.agent.runs.take_ended_run();
    QCOMPARE(desk.next_request()["query"], "ask_ai_from_text");
    desk.answer(words);
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");

    desk.answer(wants_run);
    desk.relay.send_dict_info_to_fuwuqi({.content = {{"query", "ask_ai_from_text"}}});
    desk.agent.runs.take_ended_run();
    desk.agent.runs.end_rounds({});
    QCOMPARE(desk.step.text, UiText());
    QVERIFY(desk.relay.is_asking());
  }

  void stop_ends_the_rounds_also_between_two_runs() {
    DebugDesk desk;
    desk.host().state.vibe_coding = true;
    desk.begin();
    desk.answer(wants_run);
    desk.agent.runs.end_rounds(desk.file);  // he may go on with this run later
    QVERIFY(!desk.step.choices.isEmpty());
    desk.agent.runs.take_ended_run();
    desk.agent.runs.end_rounds({});
    QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::None);

    desk.agent.debug_agent();
    desk.next_request();
    desk.answer(wants_run);
    desk.agent.runs.take_ended_run();
    desk.next_request();
    desk.agent.runs.end_rounds("tool.py");
    QVERIFY(desk.relay.is_asking());
    desk.agent.runs.end_rounds({});
    QVERIFY(!desk.relay.is_asking());
    QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::None);
  }

  void nothing_is_awaited_while_the_user_thinks_about_another_file() {
    DebugDesk desk;
    desk.host().state.vibe_coding = true;
    desk.begin();
    desk.answer(JsonObject{{"err info", no_file}});
    desk.fault = {};
    desk.choose("Choose File");
    QCOMPARE(desk.next_request()["query"], "file_content");
    desk.answer(JsonObject{{"answer_type", "file_content"}});
    QVERIFY(!desk.relay.is_asking());
  }

  void each_path_has_a_run_of_its_own() {
    DebugDesk desk;
    desk.begin();
    JsonObject answer = wants_run;
    const JsonArray first{JsonArray{"1"}, JsonArray{"2"}}, second{JsonArray{3}, JsonArray{1}};
    answer.set("trace_shortest_path_list", JsonArray{Json(first), Json(second)});
    desk.answer(answer);
    for (const int start : {3, 1}) {
      QCOMPARE(desk.targets.trace_start_lineno, start);
      QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::PathRun);
      desk.agent.upload_debug_result();
      QCOMPARE(desk.take_events(), QStringList({"untick", "Please run program first."}));
      desk.choose("Run");
      QCOMPARE(desk.take_events(), QStringList("run shop.py"));
      desk.run.printed_info.append(u"3");
      desk.choose("Run Done");
      desk.choose("Run Done");  // a double click
      QTRY_VERIFY(!desk.targets.runed_times);
      QVERIFY(desk.step.text.english.startsWith("Please run again."));
    }
    QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::ValueRun);
    desk.choose("Run");
    desk.choose("Run Done");
    QVERIFY(desk.next_request()["path_info_store"].to_string().endsWith("\n33"));
  }

  void in_a_long_file_it_follows_paths() {
    DebugDesk desk;
    desk.begin(program + QByteArray(most_characters_at_once, '#'));
    QVERIFY(desk.step.text.english.startsWith("Will you help to run the problem process?"));
    desk.choose("Yes");
    QCOMPARE(desk.next_request(),
             JsonObject({{"query", "debug agent"},
                         {"question_type", JsonArray{"bug", "runyes", "flowyes"}},
                         {"question_for_debug_agent", "Wrong sum"},
                         {"some_codes", "One is missing"},
                         {"run_complete", -1},
                         {"collect_call_list_set", JsonArray()},
                         {"should_restart", 0}}));
    const JsonObject paths{{"answer_type", "debug agent"},
                           {"stage", "ask_for_run"},
                           {"trace_start_lineno", "1"},
                           {"trace_shortest_path", JsonArray{JsonArray{1}, JsonArray{2}}},
                           {"other_start_linenos", JsonArray{3, "1"}},
                           {"message_for_show", "ask run done"}};
    desk.answer(paths);
    QVERIFY(desk.step.text.english.startsWith("Request to run the program."));
    QCOMPARE(desk.targets.trace_start_lineno, 1);
    desk.choose("Run");
    desk.choose("Run Done");
    QCOMPARE(desk.next_request()["message_type"], "update_run_info");
    desk.answer(words);
    desk.take_events();
    desk.agent.upload_debug_result();
    QTRY_VERIFY(!desk.messages.isEmpty());
    QVERIFY(desk.take_events().value(0).startsWith("The server agent waits for no run."));
    desk.agent.try_ask_ai_for_other_possibilities();
    QCOMPARE(desk.next_request(), JsonObject({{"query", "ask_for_paths"},
                                              {"question_type", "ask_for_paths"},
                                              {"other_start_linenos", JsonArray{3, 1}}}));
    desk.answer(JsonObject{{"answer_type", "ask_for_paths"},
                           {"stage", "ask_for_run"},
                           {"trace_shortest_path", JsonArray{JsonArray{2}, JsonArray{3}}}});
    QCOMPARE(desk.targets.trace_start_lineno, 2);
    desk.agent.upload_debug_result();  // he doesn't want to run it
    desk.agent.try_ask_ai_for_other_possibilities();
    QCOMPARE(desk.next_request()["query"], "simple_ask_according_to_last_answer");
    QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::None);

    desk.answer(paths);
    desk.choose("Run");
    desk.choose("Run Done");
    desk.next_request();
    desk.answer(words);
    QVERIFY(write_file(desk.file, QByteArray(most_characters_at_once, '#') + program));
    desk.agent.try_ask_ai_for_other_possibilities();  // the paths began at lines of the old text
    QCOMPARE(desk.next_request()["query"], "file_content");
    desk.answer(JsonObject{{"answer_type", "file_content"}});
    QCOMPARE(desk.next_request()["query"], "simple_ask_according_to_last_answer");
  }

  void the_user_chooses_lines_and_functions() {
    DebugDesk desk;
    desk.begin();
    desk.analyzer.defined_func_and_class_name_lineno = {{10, "load"}, {25, "Boat"}, {12, "sail"}};
    const JsonObject no_path{{"answer_type", "no_path_for_run"},
                             {"linenos_40", JsonArray{10, "25", 30}}};
    desk.host().state.auto_hide_notes = false;
    desk.answer(no_path);
    QCOMPARE(desk.take_events(),
             QStringList("tell I have reviewed the content that I think is highly relevant."));
    desk.host().state.auto_hide_notes = true;
    desk.agent.try_ask_ai_for_other_possibilities();
    desk.next_request();
    desk.take_events();
    desk.answer(no_path);
    QVERIFY(desk.take_events().isEmpty());
    desk.choose("Choose Lines");
    QVERIFY(desk.take_events().value(0).endsWith("line numbers: load10 Boat25 30"));
    QCOMPARE(desk.next_request(), JsonObject({{"query", "ask_for_paths1"},
                                              {"question_type", "ask_for_paths1"},
                                              {"added_start_linenos", JsonArray{1}},
                                              {"added_end_linenos", JsonArray{2, 3}}}));

    const JsonObject functions{{"answer_type", "select_functions"},
                               {"select_functions", JsonArray{10, 25, 40}}};
    desk.answer(functions);
    desk.selection = SelectedLines{.added = "7，12", .removed = {25}};
    desk.choose("Choose Functions");
    QCOMPARE(desk.next_request()["selected_functions"], (JsonArray{10, 40, 12}));
    desk.answer(functions);
    desk.selection->added = "sail";
    desk.choose("Choose Functions");
    QCOMPARE(desk.next_request()["selected_functions"], (JsonArray{10, 40}));
    QVERIFY(desk.take_events().contains(
        "Error: Input string contains non-integer values-- Ignore input content."));
    desk.answer(functions);
    desk.selection.reset();
    desk.choose("Choose Functions");
    QVERIFY(desk.take_events().contains("The debug process was interrupted and abandoned."));
    QCOMPARE(desk.step.text, UiText());
  }

  // The user thinks that something works and wants to have it looked at.
  void a_check_needs_a_whole_run() {
    DebugDesk desk;
    desk.begin(program + QByteArray(most_characters_at_once, '#'));
    desk.state.question_type = {"check", "", ""};
    desk.choose("Yes");
    QVERIFY(desk.step.text.english.startsWith("Please run the program once and click"));
    desk.choose("To run program");
    desk.agent.debug_agent();
    QTRY_VERIFY(desk.step.text.english.startsWith("It seems you haven't run the program yet."));
    desk.choose("Run the program");
    desk.choose("Run");
    desk.run.collect_call_list_set = {7, 1};
    desk.choose("Run Done");
    QTRY_VERIFY(desk.step.text.english.startsWith("Please confirm whether"));
    desk.choose("Yes");
    const JsonObject request = desk.next_request();
    QCOMPARE(request["run_complete"], "Yes");
    QCOMPARE(request["collect_call_list_set"], (JsonArray{1, 7}));

    desk.answer(JsonObject{{"answer_type", "show_result_of_understand_path"}});
    QCOMPARE(desk.state.question_type, QStringList());
  }

  void whoever_leaves_is_asked_nothing_more() {
    DebugDesk desk;
    desk.begin();
    desk.answer(wants_run);
    const DebugStep old_step = desk.step;
    desk.choose("Leave");
    QCOMPARE(desk.step.text, UiText());
    QCOMPARE(desk.state.debug_agent_stage, DebugAgentState::Stage::None);
    QVERIFY(desk.targets.eval_expression_list_dict.is_null());
    desk.take_events();
    old_step.choices.first().take();
    QVERIFY(desk.take_events().isEmpty());

    desk.targets.runed_times = true;
    desk.run.target_file = desk.file;
    desk.fault.wants_other_file = true;
    desk.agent.upload_debug_result();  // of what, nobody would know
    QCOMPARE(desk.next_request()["question_for_debug_agent"], "Wrong sum");
    QCOMPARE(desk.take_events(),
             QStringList({"What is wrong in shop.py? ", "Choose aim file to Debug",
                          "What is wrong in shop.py? Wrong sum"}));
    const JsonObject other_question{{"query", "ask_ai_from_text"}};
    desk.relay.send_dict_info_to_fuwuqi({.content = other_question});
    QTRY_COMPARE(desk.state.question_for_debug_agent, QString());
    QCOMPARE(desk.state.source_code_info.file, desk.file);
    QVERIFY(desk.take_events().value(0).startsWith("tell The search for the fault has ended"));
  }

  void no_answer_leaves_the_user_without_a_word() {
    DebugDesk desk;
    desk.begin();
    const Json wrong = JsonArray{Json(), JsonArray{"x"}, 5};
    const JsonObject wants_paths{{"answer_type", "debug agent"}, {"stage", "ask_for_run"}};
    JsonObject wants_wrong_paths = wants_paths;
    for (const char* key : {"trace_start_lineno", "trace_shortest_path", "other_start_linenos"})
      wants_wrong_paths.set(key, wrong);
    const JsonObject answers[] = {{{"answer_type", wrong}},
                                  {{"answer_type", "file_content"}, {"all_functions", wrong}},
                                  {{"answer_type", "no_path_for_run"}, {"linenos_40", wrong}},
                                  {{"answer_type", "select_functions"}},
                                  {{"err info", Json()}},
                                  {{"stage", "back_answer_for_show"}, {"answer", ""}},
                                  {{"stage", "back_answer_for_show"}, {"answer", wrong}},
                                  wants_paths,
                                  wants_wrong_paths};
    for (const JsonObject& answer : answers) {
      desk.agent.debug_agent();
      desk.next_request();
      desk.take_events();
      desk.answer(answer);
      const bool is_told = desk.step.text != UiText() || !desk.take_events().isEmpty();
      QVERIFY2(is_told || desk.relay.is_asking(), qPrintable(json_text(answer)));
    }
  }

  void without_a_relay_it_says_what_it_needs() {
    DebugDesk desk;
    desk.relay.set_up({});
    desk.agent.debug_agent();
    desk.agent.try_ask_ai_for_other_possibilities();
    desk.agent.upload_debug_result();
    const QStringList events = desk.take_events();
    QCOMPARE(events.size(), 3);
    for (const QString& event : events) QVERIFY(event.contains("relay.txt"));
  }
};

const AddTest<DebugAgentTest> add("debug_agent_test");
#include "debug_agent_test.moc"
