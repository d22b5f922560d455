#pragma once

#include <QPointer>
#include <QWidget>

#include "voice/voice_window.h"

class AiArea;
class BottomDocks;
class CanvasHost;
class CanvasRegistry;
class FileTabBar;
class MainMenuBar;
class ProjectPane;
class QInputDialog;
class QMenu;
class SearchSession;
class VoiceArea;

// They need not exist yet: nobody speaks before the window is made.
struct SpokenServices {
  CanvasHost& host;
  MainMenuBar& menu_bar;
  FileTabBar& tab_bar;
  CanvasRegistry& registry;
  ProjectPane& project_pane;
  BottomDocks& docks;
  SearchSession& search;
  VoiceArea& voice;
  AiArea& ai;
};

// Does with the main window what a user says instead of clicking. What is open is asked of the
// widgets, so it does not matter who has opened or closed it.
class SpokenWindow : public QObject, public VoiceWindow {
  Q_OBJECT
 public:
  explicit SpokenWindow(const SpokenServices& services, QObject* parent)
      : QObject(parent), services_(services) {}

  VoiceLineEdit& zimu_input_edit() override;
  bool delete_text_between_positions() override;
  bool shows_what_was_heard() const override;

  bool asks() const override;
  bool asks_name() const override;
  void take_name(const QString& word) override;
  bool click_ok_button() override;
  bool click_cancel_button() override;
  bool leave_dialog() override;
  // While somebody speaks, the voice field shows the name that the dialog asks for.
  void show_name(QInputDialog* dialog);

  bool open_menu(int number) override;
  bool in_showing_menu() const override { return showing_menu(); }
  bool menu_has_numbers() const override;
  bool chuli_sub_mingling_in_caidan(int number) override;
  bool hide_caidan_sub_items() override;
  void show_caidan_biaohao(bool shows) override;

  bool show_tab(int number) override;
  bool choose_folder_row(int number) override;
  bool show_folder_menu() override;
  bool scroll_folder_rows(int direction) override;

  bool yunxing_act(int number) override;
  bool voice_out_running_program() override;
  bool leave_debugger() override;

  bool goto_next_folder_search_line(int steps) override;
  bool search_typed_text() override;
  bool close_search_window() override;

  void chat(const QString& text, bool jixu, const ChatAnswer& answer) override;

  void show_word_list(WordList list) override;

 private:
  QMenu* showing_menu() const;
  bool show_or_close_tips();

  const SpokenServices services_;
  QPointer<QWidget> answer_wait_;
};
