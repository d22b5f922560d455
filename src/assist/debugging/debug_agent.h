#pragma once

#include "assist/debugging/debug_runs.h"

// Looks for a fault in one of the user's programs. The server agent says what it wants to see, the
// user runs the program, and what the run has told goes back, round after round, until there is an
// explanation or new code. At each step he can leave it.
class DebugAgent : public QObject {
  Q_OBJECT
 public:
  DebugAgent(ServerRelay& relay, CanvasHost& host, AgentWindow& window, DebugAgentWindow& dialogs,
             const DebugRecords& records);

  // What the user clicks: he has found a fault, the answer has not helped, the program has run.
  void debug_agent();
  void try_ask_ai_for_other_possibilities();
  void upload_debug_result();

  // Whatever the agent has said but functions and new code.
  void process_fuwuqi_info(const Json& answer, const AgentRequest& request);

  DebugRuns runs;

 private:
  enum class Situation { First, Changed, Missing };
  bool can_ask();

  // Which file, and what is wrong with it.
  void read_target(const QString& file, const std::function<void(const Result<QString>&)>& take);
  void choose_file_for_debug_agent(Situation situation, const GivenQuestion& draft = {});
  void collect_info_of_file_for_trace(const QString& file, const GivenQuestion& draft);
  void ask_for_fault(const GivenQuestion& draft);
  void send_file(const DebugAgentState::Source& source);
  void take_fault(const GivenQuestion& given);
  void send_changed_file(const std::function<void()>& go_on);
  void ask_about_fault(const GivenQuestion& given);
  void simple_ask_before_run();

  // What it has to know about a long file.
  void ask_about_long_file();
  void begin_question();
  void ask_for_one_run();
  void confirm_run();
  void offer_to_go_on_without_run();
  void go_on_without_run();
  void send_debug_question(const Json& run_complete = -1, QList<int> calls = {});

  // One for each kind of answer.
  void take_answer(const JsonObject& answer, const AgentRequest& request);
  void take_error(const JsonObject& answer, const AgentRequest& request);
  bool take_words(const JsonObject& answer, const AgentRequest& request);
  void take_file_content(const JsonObject& answer, const AgentRequest& request);
  void take_understood_path();
  void take_path_request(const JsonObject& answer);
  void take_missing_path(const JsonObject& answer);
  void take_functions(const JsonObject& answer);

  UiText chang_message_for_show(const QString& info, const QString& answer_type = {});
  OfferedLines offered_lines(const Json& linenos) const;
  bool send_line_range(const QString& start_lines, const QString& end_lines);
  void send_selection(QList<int> offered, const SelectedLines& selected);

  bool knows(const QString& text) const;
  void debug_agent_again_from_another_start_lineno();
  void describe_what_is_left();
  QString not_solved() const;
  void ask_about_last_answer(const GivenQuestion& given);

  ServerRelay& relay_;
  CanvasHost& host_;
  AgentWindow& window_;
  DebugAgentWindow& dialogs_;
  const DebugRecords records_;

  DebugTalk talk_;
  GivenQuestion given_;  // last
  QString new_code_;     // that the agent has proposed last for the file
};
