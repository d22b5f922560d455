#pragma once

#include <QMenuBar>

#include "canvas/user_settings.h"

struct CanvasHostState;

// The menus of the main window. Each entry's number is what a user says to choose it, the letter
// behind a '&' opens a menu together with Alt.
class MainMenuBar : public QMenuBar {
  Q_OBJECT
 public:
  explicit MainMenuBar(const CanvasHostState& settings);

  QMenu* const file_menu;
  QMenu* const language_menu;
  QMenu* const display_modes_menu;
  QMenu* const view_menu;
  QMenu* const run_menu;       // BottomDocks fills it
  QMenu* const ai_model_menu;  // AiArea fills it
  QMenu* const voice_menu;
  QMenu* const tips_menu;

  QAction* const new_canvas_action;
  QAction* const open_folder_action;
  QAction* const open_file_action;
  QAction* const open_source_folder_action;
  QAction* const close_action;
  QAction* const English_action;
  QAction* const zh_action;
  QAction* const console_action;
  QAction* const runner_action;
  QAction* const debugger_action;
  QAction* const ai_area_action;
  QAction* const completion_action;  // lists of words for whoever speaks
  QAction* const combination_action;
  QAction* const next_pane_action;    // the keyboard goes there
  QAction* const start_voice_action;  // checked while the program listens
  QAction* const kaldi_model_action;
  QAction* const read_words_action;
  QAction* const create_word_lists_action;

  // "Caidan" is a menu: the titles show the numbers by which a user opens the menus.
  void switch_caidan_text(bool with_numbers);

 signals:
  void display_mode_chosen(DisplayMode mode, bool value);

 private:
  const QString file_title_;
  const QString language_title_;
};
