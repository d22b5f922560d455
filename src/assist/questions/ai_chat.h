#pragma once

#include <memory>

#include "assist/questions/ai_client.h"

// Questions that are asked by voice: one can go on with what was said before.
class AiChat {
 public:
  explicit AiChat(AiClient& client) : client_(client) {}

  // With `jixu` ("to go on") the earlier questions and answers go along.
  void chat(const QString& text, bool jixu, const AiClient::Answer& answer);

 private:
  AiClient& client_;
  const std::shared_ptr<QString> said_ = std::make_shared<QString>();
};
