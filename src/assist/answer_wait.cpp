#include "assist/answer_wait.h"

AnswerWait::AnswerWait(AiClient&, Language) {}
