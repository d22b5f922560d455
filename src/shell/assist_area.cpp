#include "shell/assist_area.h"

#include <QPushButton>

#include "base/system_opener.h"
#include "canvas/widgets/note_bar.h"
#include "shell/look/messenger.h"

AssistArea::AssistArea(CanvasHost& host, Messenger& messenger, QWidget& canvases)
    : agent(host), checks(host), host_(host), messenger_(messenger), canvases_(canvases) {
  connect(&agent, &AgentCompletion::activation_wanted, this, &AssistArea::show_address);
  connect(&agent, &AgentCompletion::state_changed, this, &AssistArea::put_away_note);
}

void AssistArea::set_button(QPushButton& button) {
  button.setCheckable(true);
  button.setIcon(QIcon(":/icons/check.svg"));
  button.ensurePolished();
  button.setFixedSize(button.sizeHint());  // with room for the mark
  connect(&button, &QPushButton::clicked, this, &AssistArea::stop_supermaven);
  connect(&button, &QPushButton::clicked, this, [&] { show_state(button); });  // not the click's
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

void AssistArea::show_state(QPushButton& button) const {
  const UiText states[] = {
      ui_text("Off. A click switches them on.", "已关闭。点击即可打开。"),
      ui_text("The agent is being connected.", "正在连接代理程序。"),
      ui_text("On. A click switches them off at once.", "已打开。点击即可立即关闭。")};
  const UiText keys = ui_text(
      "Suggestions at the text cursor: Tab takes the first line, Ctrl+Enter all of it, Esc drops "
      "it.",
      "文本光标处的代码建议：Tab 接受第一行，Ctrl+Enter 接受全部，Esc 放弃。");
  const Language language = host_.state.language;
  const bool is_connected = agent.state() == AgentCompletion::State::Connected;
  button.setChecked(is_connected);
  button.setIcon(is_connected ? QIcon(":/icons/check.svg") : QIcon());
  button.setToolTip(keys.in(language) + '\n' + states[int(agent.state())].in(language));
}

void AssistArea::put_away_note() {
  if (note_) note_->put_away();
}

// A click opens it, and whoever types goes on.
void AssistArea::show_address(const QUrl& address) {
  const Language language = host_.state.language;
  put_away_note();
  note_ = new NoteBar(&canvases_);
  connect(note_, &NoteBar::address_clicked, this, [this](const QString& clicked) {
    open_path_in_system(clicked, this,
                        [this](const UiText& error) { messenger_.show_message(error, 6000); });
  });
  note_->show_note(ui_text("Supermaven has to know you before it makes suggestions. Open this "
                           "address in a browser:",
                           "Supermaven 需要先确认您的身份才能提供建议。请在浏览器中打开此地址：")
                       .in(language),
                   address,
                   {{ui_text("Cancel", "取消").in(language), [this] { agent.switch_off(); }}});
}

void AssistArea::close(QDeadlineTimer deadline) {
  checks.close(deadline);
  agent.close(deadline);
}
