#include "assist/debugging/debug_talk.h"

#include "canvas/canvas_host.h"

DebugTalk::DebugTalk(ServerRelay& relay, CanvasHost& host, DebugAgentWindow& dialogs,
                     const DebugRecords& records)
    : relay_(relay), host_(host), dialogs_(dialogs), records_(records) {}

void DebugTalk::send(const JsonObject& content) {
  end_step();
  if (sends_file_) {
    next_request_ = content;
    return;
  }
  sends_file_ = content["query"] == "file_content";
  request_ = std::make_unique<QObject>();  // the last one goes with its own
  relay_.send_dict_info_to_fuwuqi({.content = content,
                                   .question = shown_question,
                                   .target_file = records_.agent.source_code_info.file,
                                   .target_text = records_.agent.source_code_info.text,
                                   .asker = request_.get()});
}

void DebugTalk::take_receipt() {
  sends_file_ = false;
  if (next_request_) send(*std::exchange(next_request_, std::nullopt));
}

void DebugTalk::show_step(const UiText& text, QList<DebugStep::Choice> choices) {
  ++step_;
  for (DebugStep::Choice& choice : choices) {
    choice.take = [=, this, step = step_, take = choice.take] {
      if (step == step_) take();
    };
  }
  choices += {ui_text("Leave", "离开"), [this] { leave(); }};
  dialogs_.show_step({text, choices});
}

void DebugTalk::end_step() {
  ++step_;
  dialogs_.show_step({});
  // Runs are the user's own again.
  DebugAgentState::Stage& stage = records_.agent.debug_agent_stage;
  if (records_.agent.watches_values()) stage = DebugAgentState::Stage::ValuesTold;
  if (stage == DebugAgentState::Stage::PathRun) stage = DebugAgentState::Stage::None;
}

void DebugTalk::leave() {
  end_step();
  next_request_.reset();
  // It has perhaps never arrived.
  if (std::exchange(sends_file_, false)) records_.agent.source_code_info = {};
  request_.reset();
  leave_debug_question(records_);
}

void DebugTalk::refuse(const UiText& reason) { host_.show_message(host_.window(), reason, 4000); }

void DebugTalk::when_free(const std::function<void()>& go_on) {
  if (!relay_.is_asking()) return go_on();
  const auto try_again = [=, this, step = step_] {
    if (step == step_) when_free(go_on);
  };
  connect(&relay_, &ServerRelay::asking_changed, this, try_again, Qt::SingleShotConnection);
}
