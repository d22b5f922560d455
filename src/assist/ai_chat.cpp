#include "assist/ai_chat.h"

void AiChat::chat(const QString& text, bool, const AiClient::Answer& answer) {
  client_.ask_ai_normal_once(text, answer);
}
