#include "shell/assist_area.h"

#include <QPushButton>

#include "shell/messenger.h"

AssistArea::AssistArea(CanvasHost& host, Messenger& messenger)
    : agent(host), checks(host), host_(host), messenger_(messenger) {}

void AssistArea::set_button(QPushButton& button) {
  connect(&button, &QPushButton::clicked, this, &AssistArea::stop_supermaven);
  connect(&agent, &AgentCompletion::state_changed, &button, [&] { show_state(button); });
  show_state(button);
}

// Off or, with the user's consent, on.
void AssistArea::stop_supermaven() {
  if (agent.state() != AgentCompletion::State::Off) return agent.switch_off();
  const Messenger::Question question{
      .text = ui_text("Do you want to turn on AI suggestions?\n\n"
                      "Will use supermaven for timely suggestions, your code will be sent to "
                      "supermaven.",
                      "要打开 AI 代码建议吗？\n\n"
                      "将使用 supermaven 提供实时建议，您的代码会发送给 supermaven。"),
      .accept_word = ui_text("Yes", "是"),
      .cancel_word = ui_text("No", "否"),
      .title = ui_text("confirm", "确认"),
      .no_icon = true};
  messenger_.message_box(question, [this](std::optional<bool> accepted, const QString&) {
    if (accepted.value_or(false) && agent.state() == AgentCompletion::State::Off) agent.switch_on();
  });
}

void AssistArea::show_state(QPushButton&) const {}

void AssistArea::close(QDeadlineTimer deadline) {
  checks.close(deadline);
  agent.close(deadline);
}
