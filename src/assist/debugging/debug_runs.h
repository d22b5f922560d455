#pragma once

#include "assist/debugging/debug_talk.h"
#include "assist/server/agent_window.h"

// The runs of the user's program that the agent wants to see. With vibe coding they begin and are
// told by themselves.
class DebugRuns : public QObject {
  Q_OBJECT
 public:
  DebugRuns(DebugTalk& talk, CanvasHost& host, AgentWindow& window, DebugAgentWindow& dialogs,
            const DebugRecords& records);

  // What an answer asks for.
  void collect_ask_for_run_info(const Json& info_query_dict);
  void wait_for_run(const UiText& text);
  // The agent's new code is about to run in this file. It sees that, too.
  void watch_new_code(const QString& file);

  bool has_run() const;
  // The user says so.
  void take_run();
  // A program for which the agent waits has ended by itself.
  void take_ended_run();
  // The user has pressed "Stop" while this program ran, or none: no new code is to come by itself.
  void end_rounds(const QString& stopped_file);

 signals:
  void run_done();  // the user has clicked that
  void check_has_run();

 private:
  using Stage = DebugAgentState::Stage;

  void ask_for_run(const Json& info_query_dict, const UiText& text);
  void run_for_parameter_again();
  void run_and_watch();
  void show_watched_run();
  void show_run_step(const UiText& text);
  DebugStep::Choice run_done_choice();
  bool has_only_defined_functions() const;
  void ask_for_run_of_user();
  bool is_telling() const { return talk_.step() == telling_step_ || talk_.awaits_answer(); }
  void send_run_information();
  bool take_paths();

  DebugTalk& talk_;
  CanvasHost& host_;
  AgentWindow& window_;
  DebugAgentWindow& dialogs_;
  const DebugRecords records_;

  int telling_step_ = -1;  // in which a run that has ended is about to be told
  int module_step_ = -1;   // in which the user is asked to run what uses the file
};
