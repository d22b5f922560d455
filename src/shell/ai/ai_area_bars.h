#pragma once

#include <QWidget>

#include "base/ui_text.h"

class AiClient;
class AnswerSource;
class PromptList;
class QMenu;
class QPushButton;
class QToolButton;

// The strip above the text of the AI area.
class AiAreaTopBar : public QWidget {
  Q_OBJECT
 public:
  explicit AiAreaTopBar(Language language);

  QPushButton* const left_button;  // through the history of the area
  QPushButton* const right_button;
  QPushButton* const save_button;
  QPushButton* const clear_button;
};

// The strip below it. While the AI or the server agent is asked, it tells so and offers to give up.
class AiAreaBottomBar : public QWidget {
  Q_OBJECT
 public:
  AiAreaBottomBar(AiClient& client, AnswerSource& agent, const PromptList& prompts,
                  Language language);

  QPushButton* const ask_button;  // disabled while the AI is asked
  QPushButton* const debug_button;
  QPushButton* const run_done_button;
  QPushButton* const more_button;
  QToolButton* const prompt_button;
  QPushButton* const chrome_button;
  QPushButton* const highlight_button;

  // What the prompt menu offers: the user's own prompts, and the fixed entries.
  enum class Entry { Prompt, Add, Line, Function, Structure };

 signals:
  void prompt_chosen(AiAreaBottomBar::Entry entry, const QString& prompt);

 private:
  void fill(QMenu& prompt_menu);

  const PromptList& prompts_;
  const Language language_;
};
