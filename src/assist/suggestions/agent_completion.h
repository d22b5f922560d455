#pragma once

#include "assist/suggestions/agent_client.h"
#include "canvas/canvas_host.h"

// Suggestions of the completion agent, while the user wants them: which canvas has asked for what,
// and whether anything may be sent at all.
class AgentCompletion : public QObject, public SuggestionSource {
  Q_OBJECT
 public:
  explicit AgentCompletion(CanvasHost& host);

  enum class State { Off, Connecting, Connected };
  State state() const { return state_; }
  // The user has agreed to have his code sent.
  void switch_on();
  // At once: the agent ends, and no suggestion is left.
  void switch_off();
  void close(QDeadlineTimer deadline);

  bool wants_completion_requests() const override { return state_ != State::Off; }
  void send_message_to_super(const CompletionRequest& request) override;

 signals:
  void state_changed();
  // A new user has to open this address first.
  void activation_wanted(const QUrl& address);

 private:
  void set_state(State state);

  CanvasHost& host_;
  CompletionAgentClient client_;
  State state_ = State::Off;
  int id_for_super_ = 1;         // of the last request
  QPointer<CanvasScene> scene_;  // that has made it
};
