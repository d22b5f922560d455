#include "assist/debugging/debug_agent.h"

#include <algorithm>

#include "analysis/runs/trace_targets.h"
#include "assist/debugging/debug_agent_texts.h"
#include "assist/debugging/run_information.h"
#include "assist/debugging/run_request.h"
#include "base/background.h"
#include "base/files.h"
#include "base/python_text.h"
#include "canvas/canvas_host.h"

namespace {

using Choice = DebugStep::Choice;

UiText yes() { return ui_text("Yes", "是"); }
UiText no() { return ui_text("No", "否"); }
// These two are named in texts of both languages.
UiText continue_directly() { return ui_text("Continue directly", "Continue directly"); }
UiText to_run_program() { return ui_text("To run program", "To run program"); }

JsonArray json_of(const QList<int>& numbers) { return {numbers.begin(), numbers.end()}; }

std::optional<QList<int>> typed_lines(QString text) {
  return parse_int_list(text.replace(u'，', u','));  // as Chinese keyboards write it
}

JsonObject request_of(const char* query) { return {{"query", query}, {"question_type", query}}; }

}  // namespace

DebugAgent::DebugAgent(ServerRelay& relay, CanvasHost& host, AgentWindow& window,
                       DebugAgentWindow& dialogs, const DebugRecords& records)
    : runs(talk_, host, window, dialogs, records),
      relay_(relay),
      host_(host),
      window_(window),
      dialogs_(dialogs),
      records_(records),
      talk_(relay, host, dialogs, records) {
  connect(&runs, &DebugRuns::run_done, this, &DebugAgent::upload_debug_result);
  connect(&runs, &DebugRuns::check_has_run, this, &DebugAgent::debug_agent);
  connect(&relay, &ServerRelay::abandoned, this, [this](const AgentRequest& request) {
    if (!talk_.is_last(request)) return;
    talk_.leave();
    if (relay_.is_asking_for(nullptr))
      window_.tell(
          ui_text("The search for the fault has ended, since you have asked something else.",
                  "您已提出其他问题，查找错误的过程已结束。"));
  });
  connect(&relay, &ServerRelay::answered, this,
          [this](const Json& answer, const AgentRequest& request) {
            if (!talk_.is_last(request) || !answer.to_object().contains("new_code")) return;
            new_code_ = answer["new_code"].to_string();
            talk_.take_receipt();
          });
}

bool DebugAgent::can_ask() {
  if (relay_.is_set_up()) return true;
  window_.tell(ui_text("The debug agent needs a relay, which is set up in %1 as the README tells.",
                       "调试智能体需要中继，请按 README 的说明在 %1 中设置。")
                   .arg(host_.state.res_path() + "/" + relay_config_file));
  return false;
}

void DebugAgent::debug_agent() {
  if (!can_ask()) return;
  const auto [file, known_text] = records_.agent.source_code_info;
  if (file.isEmpty()) return choose_file_for_debug_agent(Situation::First);
  read_target(file, [this, known_text = known_text](const Result<QString>& text) {
    if (!text) return choose_file_for_debug_agent(Situation::Missing);
    if (*text != known_text) return choose_file_for_debug_agent(Situation::Changed);
    ask_for_fault({});
  });
}

// As the canvases show it.
void DebugAgent::read_target(const QString& file,
                             const std::function<void(const Result<QString>&)>& take) {
  window_.write_canvases([=, this] {
    in_background(
        this, [file] { return read_text(file); }, take);
  });
}

void DebugAgent::choose_file_for_debug_agent(Situation situation, const GivenQuestion& draft) {
  const UiText window_title =
      situation == Situation::Changed
          ? ui_text("The debug file content has changed. Please re-upload to update.",
                    "调试文件的内容已更改，请重新上传。")
      : situation == Situation::Missing
          ? ui_text("Failed to find or an error occurred while reading the debug file.",
                    "找不到调试文件，或读取时出错。")
          : ui_text("Choose aim file to Debug", "选择要调试的文件");
  const QString file =
      situation == Situation::Changed ? records_.agent.source_code_info.file : QString();
  dialogs_.choose_file_for_debug_agent(window_title, file, [=, this](const QString& chosen) {
    if (!chosen.isEmpty()) return collect_info_of_file_for_trace(chosen, draft);
    const bool has_file = !records_.agent.source_code_info.file.isEmpty();
    if (draft.wants_other_file && has_file) ask_for_fault(draft);  // he may have written much
  });
}

void DebugAgent::collect_info_of_file_for_trace(const QString& file, const GivenQuestion& draft) {
  read_target(file, [=, this](const Result<QString>& text) {
    if (!text) {
      host_.show_message(host_.window(), text.error(), 3000);
      return choose_file_for_debug_agent(Situation::Missing, draft);
    }
    host_.show_message(host_.window(), ui_text("The trace_target_file has been specified.",
                                               "已指定要调试的文件。"));
    send_file({file, *text});
    given_ = draft;
    ask_for_fault(draft);
  });
}

void DebugAgent::send_file(const DebugAgentState::Source& source) {
  talk_.leave();
  begin_debug_target(source, records_);
  new_code_.clear();
  talk_.send({{"query", "file_content"}, {"file_content", source.text}, {"renew_ask_ai", 0}});
}

void DebugAgent::ask_for_fault(const GivenQuestion& draft) {
  const QString question = draft.question.isEmpty() ? dialogs_.written_question() : draft.question;
  const auto take = [this](const GivenQuestion& given) {
    if (given.wants_other_file) return choose_file_for_debug_agent(Situation::First, given);
    take_fault(given);
  };
  dialogs_.show_debug_agent_dialog({.labeltext = debugging_text(),
                                    .trace_target_file = records_.agent.source_code_info.file,
                                    .question = question,
                                    .additional_info = draft.additional_info},
                                   take);
}

// While the user wrote, he can have changed the file, or it has failed to reach the agent.
void DebugAgent::take_fault(const GivenQuestion& given) {
  if (records_.agent.source_code_info.file.isEmpty())
    return choose_file_for_debug_agent(Situation::First, given);
  send_changed_file([=, this] { ask_about_fault(given); });
}

void DebugAgent::send_changed_file(const std::function<void()>& go_on) {
  const QString file = records_.agent.source_code_info.file;
  if (file.isEmpty()) return go_on();
  read_target(file, [=, this](const Result<QString>& text) {
    const DebugAgentState::Source& known = records_.agent.source_code_info;
    if (text && file == known.file && *text != known.text) {
      send_file({file, *text});
      records_.agent.question_for_debug_agent = given_.question;  // goes with each run
    }
    go_on();
  });
}

void DebugAgent::ask_about_fault(const GivenQuestion& given) {
  DebugAgentState& agent = records_.agent;
  given_ = given;
  agent.question_for_debug_agent = given.question;
  agent.debug_agent_stage = {};
  agent.wait_for_run_done_flag = false;
  agent.info_query_dict_store = {};
  talk_.shown_question = dialogs_.show_question(given.question);
  if (!is_read_at_once(agent)) return ask_about_long_file();
  begin_debug_question({}, records_);
  simple_ask_before_run();
}

void DebugAgent::simple_ask_before_run() {
  JsonObject request = request_of("simple_ask_before_run");
  request.set("question_for_debug_agent", given_.question);
  request.set("running_mode", 1);
  request.set("some_codes", given_.additional_info);
  request.set("should_restart", int(given_.should_restart));
  talk_.send(request);
}

void DebugAgent::ask_about_long_file() {
  const QStringList& question_type = records_.agent.question_type;
  if (question_type.isEmpty()) return begin_question();
  if (!checks_with_run(records_.agent)) return send_debug_question();
  records_.targets.runed_times ? confirm_run() : offer_to_go_on_without_run();
}

void DebugAgent::begin_question() {
  begin_debug_question({"bug", "", ""}, records_);
  const auto begin = [this](bool runs_program) {
    QStringList& question_type = records_.agent.question_type;
    question_type[1] = runs_program ? "runyes" : "runno";
    if (runs_program && question_type[0] == "bug") question_type[2] = "flowyes";
    checks_with_run(records_.agent) ? ask_for_one_run() : send_debug_question();
  };
  talk_.show_step(run_or_static_analysis_text(),
                  {{yes(), [begin] { begin(true); }}, {no(), [begin] { begin(false); }}});
}

void DebugAgent::ask_for_one_run() {
  talk_.show_step(one_run_wanted_text(), {{continue_directly(), [this] { go_on_without_run(); }},
                                          {to_run_program(), [this] {
                                             dialogs_.clear_handle_input_trace_info();
                                             runs.wait_for_run(one_run_wanted_text());
                                           }}});
}

void DebugAgent::confirm_run() {
  const QList<int> calls = records_.run.collect_call_list_set.values();
  const auto go_on = [=, this] {
    records_.agent.question_type = {"check", "runno", ""};
    send_debug_question("No", calls);
  };
  const auto ask_for_another = [=, this] {
    const UiText without_run = ui_text("Continue directly,analyze without running info.",
                                       "Continue directly,analyze without running info.");
    talk_.show_step(another_run_wanted_text(),
                    {{to_run_program(), [this] { runs.wait_for_run(another_run_wanted_text()); }},
                     {without_run, go_on}});
  };
  talk_.show_step(
      is_run_complete_text(),
      {{yes(), [=, this] { send_debug_question("Yes", calls); }}, {no(), ask_for_another}});
}

void DebugAgent::offer_to_go_on_without_run() {
  talk_.show_step(no_run_yet_text(),
                  {{ui_text("Continue analysis", "继续分析"), [this] { go_on_without_run(); }},
                   {ui_text("Run the program", "去运行程序"),
                    [this] { runs.wait_for_run(no_run_yet_text()); }}});
}

void DebugAgent::go_on_without_run() {
  records_.agent.question_type[1] = "runno";
  records_.run.collect_call_list_set.clear();
  records_.run.wait_for_trace_other_start_linenos.clear();
  send_debug_question();
}

void DebugAgent::send_debug_question(const Json& run_complete, QList<int> calls) {
  const DebugAgentState& agent = records_.agent;
  if (checks_with_run(agent) && calls.isEmpty()) {
    talk_.end_step();
    return talk_.refuse(ui_text("No code execution information was collected! Analyzer stops.",
                                "没有收集到代码运行信息！分析停止。"));
  }
  std::ranges::sort(calls);
  talk_.send({{"query", "debug agent"},
              {"question_type", JsonArray(agent.question_type.begin(), agent.question_type.end())},
              {"question_for_debug_agent", agent.question_for_debug_agent},
              {"some_codes", given_.additional_info},
              {"run_complete", run_complete},
              {"collect_call_list_set", json_of(calls)},
              {"should_restart", int(given_.should_restart)}});
}

void DebugAgent::process_fuwuqi_info(const Json& answer, const AgentRequest& request) {
  take_answer(answer.to_object(), request);
  if (talk_.is_last(request)) talk_.take_receipt();
}

void DebugAgent::take_answer(const JsonObject& answer, const AgentRequest& request) {
  static const QStringList path_types{"debug agent", "ask_for_paths", "selected_functions",
                                      "ask_for_paths1", "ask_for_paths10"};
  if (answer.contains("err info")) return take_error(answer, request);
  if (answer["stage"] == "back_answer_for_show" && take_words(answer, request)) return;
  const QString type = answer["answer_type"].to_string();
  if (type == "file_content") return take_file_content(answer, request);
  if (type == "show_result_of_understand_path") return take_understood_path();
  if (type == "no_path_for_run") return take_missing_path(answer);
  if (type == "select_functions") return take_functions(answer);
  const bool can_run =
      answer["stage"] == "ask_for_run" && !records_.agent.source_code_info.file.isEmpty();
  if (can_run && type == "simple_ask_before_run") return runs.collect_ask_for_run_info(answer);
  if (can_run && path_types.contains(type)) return take_path_request(answer);
  if (!answer.contains("wait_for_new_code")) window_.tell(useless_answer_text());
}

void DebugAgent::take_error(const JsonObject& answer, const AgentRequest& request) {
  const QString error = readable_text(answer["err info"]);
  const UiText text =
      ui_text("%1\nError will make analysis process stop.", "%1\n发生错误，分析过程将停止。")
          .arg(error);
  const bool has_file =
      request.content["query"] != "file_content" &&
      !error.contains("No file uploaded or the server was restarted, please upload file first.");
  if (has_file) return window_.tell(text);
  talk_.leave();
  records_.agent.source_code_info = {};
  talk_.show_step(text, {{ui_text("Choose File", "选择文件"),
                          [this] { choose_file_for_debug_agent(Situation::First, given_); }}});
}

bool DebugAgent::take_words(const JsonObject& answer, const AgentRequest& request) {
  const QString text = readable_text(answer["answer"]);
  if (is_blank(text)) return false;
  window_.show_answer(text, request);
  return true;
}

void DebugAgent::take_file_content(const JsonObject& answer, const AgentRequest& request) {
  if (answer["all_functions"].type() == Json::Type::Array) records_.analyzer = code_index(answer);
  // It can come late, when the file was sent twice. Then the answer to the question follows.
  if (request.content["query"] != "file_content") return relay_.start_receive_type(request);
  const QString message = readable_text(answer["message_for_show"]);
  if (!host_.state.vibe_coding && !is_blank(message)) window_.tell(chang_message_for_show(message));
}

void DebugAgent::take_understood_path() {
  restart_debug_again(records_);
  window_.tell(ui_text("The server agent has understood the path. You can ask the next question.",
                       "服务器智能体已理解该路径。您可以继续提问。"));
}

void DebugAgent::take_path_request(const JsonObject& answer) {
  follow_paths(answer, records_);
  const QString message = readable_text(answer["message_for_show"]);
  runs.wait_for_run(is_blank(message)
                        ? run_wanted_text()
                        : chang_message_for_show(message, answer["answer_type"].to_string()));
}

// The agent has found no way to the fault and proposes lines, if the user wants to choose them.
void DebugAgent::take_missing_path(const JsonObject& answer) {
  if (!host_.state.auto_hide_notes)
    return window_.tell(ui_text("I have reviewed the content that I think is highly relevant.",
                                "我已经将自己认为高度关联的内容审查完了"));
  const QString given = readable_text(answer["message_for_show"]);
  const UiText message =
      chang_message_for_show(is_blank(given) ? "None left start functions" : given);
  const OfferedLines lines = offered_lines(answer["linenos_40"]);
  talk_.show_step(message, {{ui_text("Choose Lines", "选择行"), [=, this] {
                               dialogs_.input_function_lines_dialog(
                                   message, lines,
                                   [this, step = talk_.step()](const auto&... typed) {
                                     return step != talk_.step() || send_line_range(typed...);
                                   });
                             }}});
}

// False when the user has to correct them.
bool DebugAgent::send_line_range(const QString& start_lines, const QString& end_lines) {
  const std::optional<QList<int>> starts = typed_lines(start_lines);
  const std::optional<QList<int>> ends = typed_lines(end_lines);
  if (!starts || !ends) {
    talk_.refuse(no_number_text());
    return false;
  }
  JsonObject request = request_of("ask_for_paths1");
  request.set("added_start_linenos", json_of(*starts));
  request.set("added_end_linenos", json_of(*ends));
  talk_.send(request);
  return true;
}

void DebugAgent::take_functions(const JsonObject& answer) {
  const QList<int> offered = line_numbers(answer["select_functions"]);
  const auto take = [=, this](const std::optional<SelectedLines>& selected) {
    if (selected) return send_selection(offered, *selected);
    talk_.leave();
    talk_.refuse(
        ui_text("The debug process was interrupted and abandoned.", "调试过程已中断并放弃。"));
  };
  talk_.show_step(
      ui_text("The server agent wants to know which functions have to do with the fault.",
              "服务器智能体想知道哪些函数与问题有关。"),
      {{ui_text("Choose Functions", "选择函数"), [=, this] {
          dialogs_.select_function_lines_dialog(
              offered_lines(answer["select_functions"]),
              [=, this, step = talk_.step()](const auto& selected) {
                if (step == talk_.step()) take(selected);
              });
        }}});
}

void DebugAgent::send_selection(QList<int> offered, const SelectedLines& selected) {
  offered.removeIf([&selected](int line) { return selected.removed.contains(line); });
  const std::optional<QList<int>> added = typed_lines(selected.added);
  if (!added) {
    const auto& [english, chinese] = no_number_text();
    talk_.refuse({english + "-- Ignore input content.", chinese + "——已忽略输入内容。"});
  }
  for (const int line : added.value_or(QList<int>()))
    if (std::ranges::any_of(records_.analyzer.defined_func_and_class_name_lineno,
                            [line](const auto& known) { return known.first == line; }))
      offered += line;
  JsonObject request = request_of("selected_functions");
  request.set("selected_functions", json_of(offered));
  talk_.send(request);
}

OfferedLines DebugAgent::offered_lines(const Json& linenos) const {
  const auto& names = records_.analyzer.defined_func_and_class_name_lineno;
  OfferedLines lines;
  for (const int line : line_numbers(linenos)) {
    const auto known = std::ranges::find(names, line, &std::pair<int, QString>::first);
    lines.functions.emplaceBack(line, known == names.end() ? QString() : known->second);
  }
  return lines;
}

// The agent sends short names for two texts, or a finished text.
UiText DebugAgent::chang_message_for_show(const QString& info, const QString& answer_type) {
  if (info == "ask run done") {
    if (answer_type != "ask_for_paths10") dialogs_.clear_handle_input_trace_info();
    return run_done_wanted_text();
  }
  if (info == "None left start functions") return lines_wanted_text();
  return {info, info};
}

void DebugAgent::upload_debug_result() {
  if (!can_ask()) return;
  if (!talk_.is_open()) return debug_agent();  // nobody would know of what it is to tell
  if (host_.state.vibe_coding || !runs.has_run()) return runs.take_run();
  const QString& file = records_.agent.source_code_info.file;
  // What was watched stands in other lines of a changed file.
  read_target(file, [this, step = talk_.step()](const Result<QString>& text) {
    if (step != talk_.step()) return;  // clicked twice
    if (text && knows(*text)) return runs.take_run();
    choose_file_for_debug_agent(text ? Situation::Changed : Situation::Missing, given_);
  });
}

// The user may have accepted the code that it has proposed.
bool DebugAgent::knows(const QString& text) const {
  return text == records_.agent.source_code_info.text ||
         (!is_blank(text) && strip_right(text) == strip_right(new_code_));
}

void DebugAgent::try_ask_ai_for_other_possibilities() {
  if (!can_ask()) return;
  const DebugAgentState& agent = records_.agent;
  if (agent.wait_for_run_done_flag)
    return talk_.refuse(ui_text(
        "This operation will be ignored because it is waiting for the previous run to finish.",
        "正在等待上一次运行结束，此操作将被忽略。"));
  if (agent.debug_agent_stage != DebugAgentState::Stage::PathsTold) return describe_what_is_left();
  read_target(agent.source_code_info.file, [this](const Result<QString>& text) {
    const bool has_changed = text && *text != records_.agent.source_code_info.text;
    has_changed ? describe_what_is_left() : debug_agent_again_from_another_start_lineno();
  });
}

void DebugAgent::debug_agent_again_from_another_start_lineno() {
  JsonObject request = request_of("ask_for_paths");
  request.set("other_start_linenos", json_of(records_.targets.other_start_linenos));
  talk_.send(request);
}

void DebugAgent::describe_what_is_left() {
  const QString written = dialogs_.written_question();
  dialogs_.show_debug_agent_dialog(
      {.labeltext = ui_text("I will go on from the AI's last answer. The question now is:",
                            "我将会根据AI上次的回答继续提问，现在的问题是:"),
       .trace_target_file = records_.agent.source_code_info.file,
       .question = is_blank(written) ? not_solved() : written,
       .can_start_anew = false},
      [this](const GivenQuestion& given) {
        // Perhaps he has accepted the code that it has proposed.
        send_changed_file([=, this] { ask_about_last_answer(given); });
      });
}

QString DebugAgent::not_solved() const {
  return ui_text("The problem does not seem to be solved", "问题似乎没有解决")
      .in(host_.state.language);
}

void DebugAgent::ask_about_last_answer(const GivenQuestion& given) {
  const QString question = is_blank(given.question) ? not_solved() : given.question;
  talk_.shown_question = dialogs_.show_question(question);
  JsonObject request = request_of("simple_ask_according_to_last_answer");
  request.set("addtion_info", question + '\n' + given.additional_info);
  talk_.send(request);
}
