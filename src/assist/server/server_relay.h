#pragma once

#include <QDeadlineTimer>
#include <QTimer>
#include <chrono>

#include "analysis/scraper_script.h"
#include "assist/questions/answer_source.h"
#include "assist/server/relay_config.h"
#include "base/ordered_json.h"
#include "canvas/user_settings.h"

// A question to the server agent, and what is kept here for its answer.
struct AgentRequest {
  JsonObject content;              // begins with "query", its kind
  QString question = {};           // as the AI area shows it
  QString target_file = {};        // for which it is asked; empty for none
  QString target_text = {};        // of that file, as the agent knows it
  FunctionAnswer program = {};     // of the program that asks; empty when the user does
  const QObject* asker = nullptr;  // with which the request goes, if any
};

// What a member of an answer says, for the user to read.
QString readable_text(const Json& value);

struct RelayLimits {
  std::chrono::milliseconds pause = std::chrono::seconds(1);  // between two looks for an answer
  int looks = 360;  // then the user is asked whether to wait on
};

// Carries questions to the server agent and its answers back, as encrypted files in the user's own
// object store. One question is on its way at a time: a new one of the user replaces the last, and
// programs wait in line.
class ServerRelay : public AnswerSource {
  Q_OBJECT
 public:
  // Asks without taking the keys of whoever types. `answer` hears once what the user has chosen;
  // false, too, when the question has gone, which it does together with `subject`.
  using AskUser =
      std::function<void(const UiText& question, const UiText& yes, const UiText& no,
                         const std::function<void(bool)>& answer, const QObject* subject)>;
  ServerRelay(const UserSettings& settings, const AskUser& ask_user,
              const RelayLimits& limits = {});

  void set_up(const RelayConfig& config) { config_ = config; }
  bool is_set_up() const { return !config_.storage_cipher_key.isEmpty(); }

  // "fuwuqi" is the server.
  void send_dict_info_to_fuwuqi(const AgentRequest& request);
  // After an answer: a further one is to come to the same request.
  void start_receive_type(const AgentRequest& request);

  bool is_asking() const override { return current_ || !line_.isEmpty(); }
  // Whether an answer to a request of `asker` is awaited; null for what the user asks in words.
  bool is_asking_for(const QObject* asker) const { return current_ && current_->asker == asker; }
  UiText asked_name() const override;
  bool awaits_user() const override { return awaits_user_; }
  void give_up() override;  // also what waits in line
  // An answer can take minutes, and its file may be renamed meanwhile.
  void follow_files(const QString& old_path, const QString& new_path);

  // While such a question is open, no further answer is taken. It goes together with `subject`.
  void ask_user(const UiText& question, const UiText& yes, const UiText& no,
                const std::function<void(bool)>& answer, const QObject* subject = nullptr);

  // Leaves a report of how the program was used. Waits for it, but no longer than that.
  void send_use_time_info(const QString& use_type, QDeadlineTimer deadline);

 signals:
  void message_sent();
  void answered(const Json& answer, const AgentRequest& request);
  // No answer will come to it, and the user knows why: he may have asked another question.
  void abandoned(const AgentRequest& request);
  // What the user has to know, and can't decide.
  void told(const UiText& text);

 private:
  using Outcome = ObjectStore::Outcome;

  void make_current(const AgentRequest& request);
  void end_current();
  void abandon_current();
  void tell_abandoned(const AgentRequest& request);
  void forget(const QObject* asker);
  void send_next();

  void send();
  void put(const QByteArray& question);
  void ask_to_send_again(Outcome outcome, int times = 2);
  void look();
  void take(Outcome outcome, const QByteArray& token);
  void count_failure(Outcome outcome);
  void ask_to_look_on(const UiText& question, const UiText& yes, const UiText& no);
  void read(const QByteArray& token);
  void deliver(const JsonObject& answer);
  std::optional<AgentRequest> take_request_for(const QString& answer_type);

  void ask_about_current(const UiText& question, const UiText& yes, const UiText& no,
                         const std::function<void(bool)>& answer);

  const UserSettings& settings_;
  const AskUser ask_user_;
  const RelayLimits limits_;
  RelayConfig config_;

  std::optional<AgentRequest> current_;  // on its way, or its answer is awaited
  QList<AgentRequest> line_;             // of programs
  // Each current request has one of its own, and with it goes what is under way for the request.
  std::unique_ptr<ObjectStore> store_;
  QTimer pause_;  // until the next look
  int looks_ = 0;
  int failures_ = 0;          // in a row
  int open_questions_ = 0;    // of ask_user()
  bool awaits_user_ = false;  // about the current request
  QByteArray last_token_;     // the store may still have it
};
