#pragma once

#include <QWidget>

#include "base/ui_text.h"

class AiClient;

// A strip that is there while an answer of the AI is awaited: which model, since when, and a button
// to give up.
class AnswerWait : public QWidget {
  Q_OBJECT
 public:
  AnswerWait(AiClient& client, Language language);
};
