#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "assist/questions/answer_source.h"
#include "base/result.h"

class AiModelKeys;

struct AiLimits {
  std::chrono::milliseconds silence = std::chrono::minutes(5);
  std::chrono::milliseconds pause_when_overloaded = std::chrono::seconds(5);
  qint64 answer_size = 16'000'000;
};

// Asks the model that the user has chosen. One question at a time.
class AiClient : public AnswerSource {
  Q_OBJECT
 public:
  // The providers' addresses can be changed in a file of the folder `res_folder_path`.
  AiClient(const AiModelKeys& models, const QString& res_folder_path, QObject* parent = nullptr,
           const AiLimits& limits = {});
  ~AiClient() override;

  // Returns at once. The answer is the model's text, or a sentence that says what the user can do.
  // It comes from the event loop only, and never after give_up().
  using Answer = std::function<void(const Result<QString>& answer)>;
  void ask_ai_normal_once(const QString& text, const Answer& answer);
  void give_up() override;

  bool is_asking() const override { return !asked_model_.isEmpty(); }
  UiText asked_name() const override { return {asked_model_, asked_model_}; }

 private:
  class Asking;
  void finish(const Result<QString>& result);

  const AiModelKeys& models_;
  const QString res_folder_path_;
  const AiLimits limits_;
  QString asked_model_;
  Answer answer_;
  std::unique_ptr<Asking> asking_;
  int times_given_up_ = 0;
};
