#pragma once

#include "analysis/runs/run_records.h"
#include "assist/debugging/debug_agent_window.h"
#include "assist/server/server_relay.h"

class CanvasHost;

// The talk with the agent that looks for a fault. It goes in steps: at each one the agent is asked
// something, or the user is, who can always leave.
class DebugTalk : public QObject {
 public:
  DebugTalk(ServerRelay& relay, CanvasHost& host, DebugAgentWindow& dialogs,
            const DebugRecords& records);

  // Waits until the agent has the file, if that is on its way.
  void send(const JsonObject& content);
  // The agent has said something, so it has the file.
  void take_receipt();

  bool is_open() const { return request_ != nullptr; }
  bool is_last(const AgentRequest& request) const {
    return request_ && request.asker == request_.get();
  }
  bool awaits_answer() const { return request_ && relay_.is_asking_for(request_.get()); }

  // Another one with each question. What belongs to an earlier step does nothing.
  int step() const { return step_; }
  void show_step(const UiText& text, QList<DebugStep::Choice> choices);
  void end_step();
  void leave();
  // What he has clicked does nothing now.
  void refuse(const UiText& reason);
  // Calls back when nothing else is asked any more, unless the step is over by then.
  void when_free(const std::function<void()>& go_on);

  QString shown_question;  // as the AI area shows it

 private:
  ServerRelay& relay_;
  CanvasHost& host_;
  DebugAgentWindow& dialogs_;
  const DebugRecords records_;

  std::unique_ptr<QObject> request_;        // the asker of the last request, which goes with it
  bool sends_file_ = false;                 // that request is on its way with the file
  std::optional<JsonObject> next_request_;  // waits until the agent has the file
  int step_ = 0;
};
