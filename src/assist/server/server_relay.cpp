#include "assist/server/server_relay.h"

#include <QEventLoop>
#include <QPointer>
#include <algorithm>

#include "base/background.h"
#include "base/fernet.h"
#include "base/paths.h"

namespace {

UiText try_again() { return ui_text("try again", "重试"); }
UiText cancel() { return ui_text("cancel", "取消"); }

QString question_key(const RelayConfig& config) {
  return "for_fuwuqi/" + config.client_id + "_to_server_text.txt";
}
QString answer_key(const RelayConfig& config) {
  return "for_client/" + config.client_id + '/' + config.client_id + ".txt";
}

Result<QByteArray> encrypted_question(JsonObject content, const UserSettings& settings,
                                      const RelayConfig& config) {
  content.set("vibe_coding", int(settings.vibe_coding));
  content.set("person_interval", int(settings.auto_hide_notes));
  content.set("language", int(settings.language));
  content.set("id", config.client_id);
  return encrypt_fernet(json_text(content, {.ascii_only = false}).toUtf8(),
                        config.storage_cipher_key);
}

// Without members when the agent has nothing to say yet.
Result<JsonObject> decrypted_answer(const QByteArray& token, const QByteArray& key) {
  const Result<QByteArray> text = decrypt_fernet(token, key);
  if (!text) return Error{text.error()};
  if (text->trimmed().isEmpty()) return JsonObject();
  const Result<Json> answer = parse_json(*text);
  if (!answer) return Error{answer.error()};
  if (answer->type() != Json::Type::Object)
    return Error{ui_text("The answer is no JSON object.", "回答不是 JSON 对象。")};
  return answer->to_object();
}

}  // namespace

QString readable_text(const Json& value) {
  if (value.is_null()) return {};
  return value.type() == Json::Type::String ? value.to_string()
                                            : json_text(value, {.indent = 2, .ascii_only = false});
}

ServerRelay::ServerRelay(const UserSettings& settings, const AskUser& ask_user,
                         const RelayLimits& limits)
    : settings_(settings), ask_user_(ask_user), limits_(limits) {
  pause_.setSingleShot(true);
  pause_.setInterval(limits.pause);
  pause_.callOnTimeout(this, &ServerRelay::look);
}

void ServerRelay::send_dict_info_to_fuwuqi(const AgentRequest& request) {
  if (request.asker) connect(request.asker, &QObject::destroyed, this, &ServerRelay::forget);
  if (request.program) {
    line_.append(request);
    return send_next();
  }
  make_current(request);
  send();
}

void ServerRelay::start_receive_type(const AgentRequest& request) {
  if (current_ && request.program) return line_.prepend(request);
  if (current_ && !current_->program) return;  // awaited already, or the user has asked anew
  make_current(request);
  pause_.start();
}

UiText ServerRelay::asked_name() const { return ui_text("The server agent", "服务器智能体"); }

void ServerRelay::give_up() {
  if (current_) abandon_current();
  for (const AgentRequest& request : std::exchange(line_, {})) tell_abandoned(request);
}

void ServerRelay::follow_files(const QString& old_path, const QString& new_path) {
  const auto follow = [&](AgentRequest& request) {
    request.target_file = path_after_move(request.target_file, old_path, new_path);
  };
  if (current_) follow(*current_);
  std::ranges::for_each(line_, follow);
}

void ServerRelay::ask_user(const UiText& question, const UiText& yes, const UiText& no,
                           const std::function<void(bool)>& answer, const QObject* subject) {
  ++open_questions_;
  const auto hear = [answer, relay = QPointer(this)](bool is_yes) {
    if (!relay) return;
    --relay->open_questions_;
    answer(is_yes);
  };
  ask_user_(question, yes, no, hear, subject ? subject : this);
}

void ServerRelay::send_use_time_info(const QString& use_type, QDeadlineTimer deadline) {
  const QString seconds = QString::number(QDateTime::currentSecsSinceEpoch());
  QEventLoop loop;
  QTimer::singleShot(deadline.remainingTime(), &loop, &QEventLoop::quit);
  ObjectStore store(config_.store);
  store.put_object("ui/" + config_.client_id + ' ' + use_type + ' ' + seconds + ".txt", {},
                   [&loop](Outcome, const QByteArray&) { loop.quit(); });
  loop.exec(QEventLoop::ExcludeUserInputEvents);
}

// In place of one of the user's; a program's goes back to the front of the line.
void ServerRelay::make_current(const AgentRequest& request) {
  if (current_ && current_->program)
    line_.prepend(*current_);
  else if (current_)
    tell_abandoned(*current_);
  current_ = request;
  store_ = std::make_unique<ObjectStore>(config_.store);
  pause_.stop();
  looks_ = failures_ = 0;
  awaits_user_ = false;
  QMetaObject::invokeMethod(this, &ServerRelay::asking_changed, Qt::QueuedConnection);
}

void ServerRelay::end_current() {
  current_.reset();
  store_.reset();
  pause_.stop();
  send_next();
}

void ServerRelay::abandon_current() {
  tell_abandoned(*current_);
  end_current();
}

void ServerRelay::tell_abandoned(const AgentRequest& request) {
  QMetaObject::invokeMethod(
      this, [=, this] { emit abandoned(request); }, Qt::QueuedConnection);
}

void ServerRelay::forget(const QObject* asker) {
  line_.removeIf([asker](const AgentRequest& request) { return request.asker == asker; });
  if (current_ && current_->asker == asker) end_current();
}

// From the event loop: who hears now that a request has ended may ask first.
void ServerRelay::send_next() {
  const auto send_first = [this] {
    if (current_) return;
    if (line_.isEmpty()) return emit asking_changed();
    make_current(line_.takeFirst());
    send();
  };
  QMetaObject::invokeMethod(this, send_first, Qt::QueuedConnection);
}

void ServerRelay::send() {
  const auto encrypt = [content = current_->content, settings = settings_, config = config_] {
    return encrypted_question(content, settings, config);
  };
  in_background(store_.get(), encrypt, [this](const Result<QByteArray>& question) {
    question ? put(*question) : ask_to_send_again(Outcome::Failed);
  });
}

void ServerRelay::put(const QByteArray& question) {
  const auto sent = [this](Outcome outcome, const QByteArray&) {
    if (outcome != Outcome::Done) return ask_to_send_again(outcome);
    pause_.start();
    emit message_sent();
  };
  const auto put = [=, this] { store_->put_object(question_key(config_), question, sent); };
  // What is left of an earlier answer would be taken for the new one.
  store_->delete_object(answer_key(config_), [=, this](Outcome outcome, const QByteArray&) {
    if (outcome == Outcome::Failed) return ask_to_send_again(outcome);
    if (outcome != Outcome::Refused) return put();
    store_->get_object(answer_key(config_), [=, this](Outcome, const QByteArray& old_token) {
      if (!old_token.isEmpty()) last_token_ = old_token;
      put();
    });
  });
}

// Who cancels is asked once more, and has to see that this is another question.
void ServerRelay::ask_to_send_again(Outcome outcome, int times) {
  UiText failure =
      outcome == Outcome::Refused
          ? ui_text("Upload data to server failed: AccessKey permissions are insufficient",
                    "上传数据到服务器失败：AccessKey 权限不足")
          : ui_text("Upload data to server failed.", "上传数据到服务器失败。");
  if (times == 1) {
    failure.english += "\nCancel again, and nothing will be sent.";
    failure.chinese += "\n再次取消，则不会发送。";
  }
  ask_about_current(failure, try_again(), cancel(), [=, this](bool sends_again) {
    if (sends_again) return send();
    if (times == 1) return abandon_current();
    ask_to_send_again(outcome, times - 1);
  });
}

void ServerRelay::look() {
  if (open_questions_ > 0) return pause_.start();
  if (looks_ >= limits_.looks && !settings_.vibe_coding)
    return ask_to_look_on(ui_text("Err: Timeout waiting for reply of agent. Server overloaded.",
                                  "错误：等待智能体回复超时。服务器过载。"),
                          ui_text("Wait", "等待"), ui_text("Cancel", "取消"));
  ++looks_;
  store_->get_object(answer_key(config_), std::bind_front(&ServerRelay::take, this));
}

void ServerRelay::take(Outcome outcome, const QByteArray& token) {
  if (outcome == Outcome::Refused || outcome == Outcome::Failed) return count_failure(outcome);
  failures_ = 0;
  if (outcome == Outcome::Missing || token == last_token_) return pause_.start();
  last_token_ = token;
  store_->delete_object(answer_key(config_),
                        [=, this](Outcome, const QByteArray&) { read(token); });
}

void ServerRelay::count_failure(Outcome outcome) {
  constexpr int most_failures = 4;
  if (++failures_ < most_failures) return pause_.start();
  if (outcome == Outcome::Failed)
    return ask_to_look_on(
        ui_text("Download data from server failed, may be caused by network disconnection.",
                "从服务器下载数据失败，可能是网络连接已断开。"),
        try_again(), cancel());
  abandon_current();
  emit told(ui_text("Download data from server failed: AccessKey permissions are insufficient",
                    "从服务器下载数据失败：AccessKey 权限不足"));
}

void ServerRelay::ask_to_look_on(const UiText& question, const UiText& yes, const UiText& no) {
  ask_about_current(question, yes, no, [this](bool looks_on) {
    if (!looks_on) return abandon_current();
    looks_ = failures_ = 0;
    look();
  });
}

void ServerRelay::read(const QByteArray& token) {
  if (open_questions_ > 0)  // since the last look began
    return QTimer::singleShot(limits_.pause, store_.get(), [=, this] { read(token); });
  const Result<JsonObject> answer = decrypted_answer(token, config_.storage_cipher_key);
  if (!answer) {
    abandon_current();
    emit told(ui_text("Decode data from server failed:" + answer.error().english,
                      "解码服务器数据失败：" + answer.error().chinese));
  } else if (answer->isEmpty()) {
    pause_.start();
  } else {
    deliver(*answer);
  }
}

void ServerRelay::deliver(const JsonObject& answer) {
  const std::optional<AgentRequest> request = take_request_for(answer["answer_type"].to_string());
  if (request && answer.contains("wait_for_new_code")) start_receive_type(*request);
  if (current_) pause_.start();
  if (request) emit answered(answer, *request);
}

// Takes out the request to which such an answer belongs. A program's may wait in line again. What
// is of no kind, such as an error, is about the current one.
std::optional<AgentRequest> ServerRelay::take_request_for(const QString& answer_type) {
  const auto is_meant = [&](const AgentRequest& request) {
    if (answer_type.isEmpty()) return true;
    return request.program ? request.content["query"].to_string() == answer_type
                           : asked_function(answer_type).isEmpty();
  };
  if (is_meant(*current_)) {
    const AgentRequest request = *current_;
    end_current();
    return request;
  }
  const auto in_line = std::ranges::find_if(line_, is_meant);
  if (in_line == line_.end()) return std::nullopt;
  const AgentRequest request = *in_line;
  line_.erase(in_line);
  return request;
}

void ServerRelay::ask_about_current(const UiText& question, const UiText& yes, const UiText& no,
                                    const std::function<void(bool)>& answer) {
  const auto hear = [this, answer, request = QPointer(store_.get())](bool is_yes) {
    if (!request) return;
    awaits_user_ = false;
    answer(is_yes);
  };
  awaits_user_ = true;
  ask_user_(question, yes, no, hear, store_.get());
}
