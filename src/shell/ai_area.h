#pragma once

#include "assist/ai_area_bars.h"
#include "assist/ai_chat.h"
#include "assist/ai_model_keys.h"
#include "assist/prompt_list.h"
#include "assist/server_relay.h"
#include "shell/ai_area_dock.h"
#include "shell/ai_model_menu.h"

class QDialog;

// Questions to an AI, and what becomes of the answers.
class AiArea : public QObject {
  Q_OBJECT
 public:
  // What is to be kept stands in the folder `res_path`.
  AiArea(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host, Messenger& messenger,
         NameDialog& name_dialog, const QString& res_path);

  AiModelKeys models;
  AiClient client;
  AiChat chat{client};
  PromptList prompts;
  AiAreaDock dock;
  ServerRelay relay;

  // Reads what the user has kept.
  void begin();
  // The code of the last answer that had some.
  const QString& new_code_from_ai() const { return new_code_from_ai_; }
  // What the user wants a tool for, or an ordinary question: the text begins with which of the two.
  void vibe_ask_ai_directly(const QString& question);
  // The user works on another file now.
  void name_compared_file();

 signals:
  void chromium_wanted();
  void web_highlight_wanted();

 private:
  void show_what_to_do();
  QWidget* make_bottom_bar();

  void ask_ai_from_text();
  void ask(const QString& question);
  QString broken_question(const QString& question);
  void receive_ai_answer(const QString& answer, const QString& question);
  void offer_comparison();
  void compare();
  void write_in_prompt(AiAreaBottomBar::Entry entry, const QString& prompt);
  void add_new_prompt();

  QMainWindow& window_;
  CanvasHost& host_;
  Messenger& messenger_;
  const QString res_path_;
  AiModelMenu model_menu_;
  QPointer<QDialog> question_dialog_;
  QString new_code_from_ai_;
  QPointer<NoteBar> comparison_offer_;
};
