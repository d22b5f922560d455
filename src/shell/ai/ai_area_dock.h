#pragma once

#include "canvas/canvas_host.h"
#include "shell/ai/ai_area_history.h"
#include "shell/ai/ai_area_notes.h"

class AiAreaTopBar;
class MainMenuBar;
class Messenger;
class NameDialog;
class QDockWidget;
class QMainWindow;

// The area in which questions to an AI are put together and answered: its text, the bars around it
// and what it has shown lately. The dock is made when it is needed.
class AiAreaDock : public QObject {
  Q_OBJECT
 public:
  // `make_bottom_bar` gives what stands below the text.
  AiAreaDock(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host,
             Messenger& messenger, NameDialog& name_dialog,
             const std::function<QWidget*()>& make_bottom_bar);
  ~AiAreaDock() override;

  CanvasScene& scene();
  // Its text and its buttons: a Tab in the text belongs to that. None while it is not in sight.
  QList<QWidget*> panes_in_sight() const;

  // What the user reads there while the area has no text.
  void show_while_empty(const UiText& text);
  // Below what is there. The area comes into sight.
  void add_lines_for_ai_scene(const QString& text);
  // In place of what is there. The user is asked first when that is a file with changes.
  void show_text(const QString& text);
  // The text of a file, which stays that file until another text is shown.
  void show_file(const QString& path, const QString& text);
  void follow_files(const QString& old_path, const QString& new_path);
  // It is shown with changes that are not on disk.
  bool has_unsaved_file();
  // `leave` follows when they are saved or given up.
  void leave_file(const std::function<void()>& leave);
  bool shows(const QString& text);
  // What would be lost with the program, also from before a file was shown. The next one remembers
  // it as an earlier conversation.
  QString text_without_file();
  void remember(const QString& text);
  // Below its question. Whoever writes in the area is asked first; `shown` follows when the answer
  // is in sight.
  void receive_ai_answer(const QString& answer, const QString& question,
                         const std::function<void()>& shown);

  AiAreaNotes notes;

 signals:
  void file_saved();  // in the project's folder

 private:
  void make_dock();
  void connect_top_bar();
  void name_dock(const QString& file);
  void show_dock(bool shows);

  void replace_text(const QString& text);
  void go_left_history_for_ai_area();
  void go_right_history_for_ai_area();
  void show_place_in_history();
  void save_all_ai_lines();

  QMainWindow& window_;
  CanvasHost& host_;
  Messenger& messenger_;
  NameDialog& name_dialog_;
  const std::function<QWidget*()> make_bottom_bar_;
  UiText text_while_empty_;
  AiAreaHistory ai_area_history_;

  QDockWidget* file_dock_widget2_ = nullptr;
  CanvasWidget* file_canvas_widget2_ = nullptr;
  AiAreaTopBar* top_bar_ = nullptr;
  QWidget* bottom_bar_ = nullptr;
};
