#pragma once

#include "assist/ai_area_bars.h"
#include "assist/ai_area_history.h"
#include "assist/ai_chat.h"
#include "assist/ai_model_keys.h"
#include "assist/prompt_list.h"
#include "canvas/canvas_host.h"
#include "shell/ai_model_menu.h"

class MainMenuBar;
class Messenger;
class NameDialog;
class NoteBar;
class QDockWidget;
class QMainWindow;
class QDialog;

// Questions to an AI: the area in which they are put together and answered, and the dock that holds
// it. The dock is made when it is needed.
class AiArea : public QObject {
  Q_OBJECT
 public:
  // What is to be kept stands in the folder `res_path`.
  AiArea(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host, Messenger& messenger,
         NameDialog& name_dialog, const QString& res_path);
  ~AiArea() override;

  AiModelKeys models;
  AiClient client;
  AiChat chat{client};

  // Reads what the user has kept.
  void begin();
  // Below what is there. The area comes into sight.
  void add_lines_for_ai_scene(const QString& text);
  // In place of what is there.
  void show_text(const QString& text);
  // Its text and its buttons: a Tab in the text belongs to that. None while it is not in sight.
  QList<QWidget*> panes_in_sight() const;

 signals:
  void file_saved();  // in the project's folder

 private:
  void connect_menu(const MainMenuBar& menu_bar);
  void make_dock();
  void connect_bars(AiAreaBottomBar& bottom_bar);
  void show_what_to_do();
  void show_dock(bool shows);
  CanvasScene& scene();

  void ask_ai_from_text();
  void ask(const QString& question);
  QString broken_question(const QString& question);
  bool shows(const QString& text);
  void receive_ai_answer(const QString& answer, const QString& question);

  void go_left_history_for_ai_area();
  void go_right_history_for_ai_area();
  void show_place_in_history();
  void save_all_ai_lines();
  void write_in_prompt(AiAreaBottomBar::Entry entry, const QString& prompt);
  void add_new_prompt();
  void show_note(const UiText& text, const UiText& answer, const std::function<void()>& give);
  void put_away_note();

  QMainWindow& window_;
  CanvasHost& host_;
  Messenger& messenger_;
  NameDialog& name_dialog_;
  const QString res_path_;
  AiModelMenu model_menu_;
  PromptList prompts_;
  AiAreaHistory ai_area_history_;

  QDockWidget* file_dock_widget2_ = nullptr;
  CanvasWidget* file_canvas_widget2_ = nullptr;
  AiAreaTopBar* top_bar_ = nullptr;
  QPointer<QDialog> question_dialog_;
  QPointer<NoteBar> note_;
};
