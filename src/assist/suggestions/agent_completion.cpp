#include "assist/suggestions/agent_completion.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_suggestion.h"

AgentCompletion::AgentCompletion(CanvasHost& host) : host_(host) {
  connect(&client_, &CompletionAgentClient::connected, this,
          [this] { set_state(State::Connected); });
  connect(&client_, &CompletionAgentClient::activation_wanted, this,
          &AgentCompletion::activation_wanted);
  connect(&client_, &CompletionAgentClient::answered, this, [this](int id, const QString& text) {
    if (id == id_for_super_ && scene_) scene_->suggestion().show_completion_of_supermaven(text);
  });
  connect(&client_, &CompletionAgentClient::failed, this, [this](const UiText& reason) {
    switch_off();
    host_.show_message(host_.window(), reason, 6000);
  });
}

void AgentCompletion::switch_on() {
  set_state(State::Connecting);
  host_.show_message(host_.window(),
                     ui_text("Begin connecting to the AI code server.", "开始连接 AI 代码服务器。"),
                     2000);
  client_.start_binary();
}

void AgentCompletion::switch_off() {
  client_.stop_binary();
  for (CanvasWidget* canvas : host_.canvas_widgets())
    canvas->canvas_scene()->suggestion().clear_super_completion();
  set_state(State::Off);
}

void AgentCompletion::close(QDeadlineTimer deadline) {
  state_ = State::Off;
  client_.close(deadline);
}

void AgentCompletion::send_message_to_super(const CompletionRequest& request) {
  if (!wants_completion_requests() || !request.scene) return;
  scene_ = request.scene;
  client_.send({++id_for_super_, request.offset, request.path, request.content});
}

void AgentCompletion::set_state(State state) {
  state_ = state;
  emit state_changed();
}
