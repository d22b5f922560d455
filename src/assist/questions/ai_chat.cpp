#include "assist/questions/ai_chat.h"

void AiChat::chat(const QString& text, bool jixu, const AiClient::Answer& answer) {
  if (!jixu) said_->clear();
  const QString earlier = *said_;
  const auto keep = [said = said_, earlier, text, answer](const Result<QString>& result) {
    if (result) *said = earlier + "Question: " + text + "\n\nAnswer: " + *result + "\n\n";
    answer(result);
  };
  client_.ask_ai_normal_once(earlier.isEmpty() ? text : earlier + "Question: " + text, keep);
}
