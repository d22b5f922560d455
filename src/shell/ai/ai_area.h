#pragma once

#include "assist/questions/ai_chat.h"
#include "assist/questions/ai_model_keys.h"
#include "assist/questions/prompt_list.h"
#include "assist/server/server_relay.h"
#include "shell/ai/ai_area_bars.h"
#include "shell/ai/ai_area_dock.h"
#include "shell/ai/ai_model_menu.h"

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
  // For the next time.
  void keep_text(QDeadlineTimer deadline);
  // Gives up what is asked. `usage_report` goes to the server agent, if there is one.
  void close(const QString& usage_report, QDeadlineTimer deadline);
  // The code of the last answer that had some.
  const QString& new_code_from_ai() const { return new_code_from_ai_; }
  // What the user wants a tool for, or an ordinary question: the text begins with which of the two.
  void vibe_ask_ai_directly(const QString& question);
  // Offers a task for the server agent, and what stands in the area without one.
  void vibe_task_to_fuwuqi(const QString& question_now = {});
  // What has come for a question that the area shows. `target_file` is the one for which it was
  // asked: code is compared with that, or else with the file on which the user works.
  void receive_ai_answer(const QString& answer, const QString& question,
                         const QString& target_file = {});
  // The same for code alone.
  void receive_new_code(const QString& code, const AgentRequest& request, bool offers_comparison);
  void forget_new_code();
  // Gives it back as it stands there.
  QString show_question(const QString& question);
  // The user works on another file now.
  void name_compared_file();
  void follow_files(const QString& old_path, const QString& new_path);

 signals:
  void chromium_wanted();
  void web_highlight_wanted();
  // Of the agent that looks for faults: that it begins, goes on, hears that the program has run.
  void debugging_wanted();
  void other_possibilities_wanted();
  void run_done();

 private:
  void show_what_to_do();
  QString kept_text_path() const;
  QWidget* make_bottom_bar();

  void ask_ai_from_text();
  using Asking = void (AiArea::*)(const QString& question);
  void open_question_dialog(const UiText& labeltext, const QString& question, Asking asking);
  void ask(const QString& question);
  void ask_model(const QString& question);
  void ask_agent(const JsonObject& content, const QString& question);
  void start_vibe_task(const QString& question);
  QString broken_question(const QString& question);
  void keep_new_code(const QString& code, const QString& target_file);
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
  QString new_code_file_;  // to which it belongs; empty: that on which the user works
  QPointer<NoteBar> comparison_offer_;
};
