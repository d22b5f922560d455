#include "canvas/document/conversation.h"

const QString answer_head = "Ai answer:";

Speech speech_of(QStringView, Speech) { return Speech::None; }

QString break_prose(const QString& answer, int) { return answer; }
