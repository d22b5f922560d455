#pragma once

#include "voice/voice_session.h"
#include "voice/voice_widgets.h"
#include "voice/voice_window.h"
#include "voice/words/word_counts.h"

class MainMenuBar;
class QDockWidget;
class QMainWindow;
class QSplitter;
class QTextEdit;
class VoicePane;

// Speech, from the recogniser's pipe into the text, and the words that are offered to whoever
// speaks or types. Each widget is made when it is needed.
class VoiceArea : public QObject {
  Q_OBJECT
 public:
  // The voice's own pane becomes the last of `panes`. `spoken_window` is what spoken commands
  // reach.
  VoiceArea(QMainWindow& window, QSplitter& panes, const MainMenuBar& menu_bar, CanvasHost& host,
            VoiceWindow& spoken_window);

  ProjectWords project_words;
  VoiceWidgets widgets;
  VoiceSession session;

  // The field of the voice input, which comes into sight.
  VoiceLineEdit& zimu_input_edit();
  bool shows_pane() const;
  // Below the field, until it deletes itself.
  void show_below_field(QWidget* strip);
  bool delete_text_between_positions();
  // Combinations go when they are asked for again.
  void show_word_list(VoiceWindow::WordList list);
  // The user has opened a canvas or gone to it.
  void follow_canvas();

 signals:
  void situation_changed();  // what is said next may mean something else

 private:
  void connect_docks(const MainMenuBar& menu_bar);
  void follow_session();
  void follow_stage();
  void show_numbers();
  void follow_focus();
  QDockWidget& word_dock(VoiceWindow::WordList list);
  void fill_word_lists();
  void put_in_pane(QTextEdit& list);
  void show_pane();
  void place_bar();
  void show_hint();

  QMainWindow& window_;
  QSplitter& panes_;
  CanvasHost& host_;
  VoiceWindow& spoken_window_;
  VoicePane* pane_ = nullptr;
  QDockWidget* dock_widget_buquan_ = nullptr;
  QDockWidget* dock_widget_zuheci_ = nullptr;
  bool is_covered_ = false;                                         // by a menu or a dialog
  QTextEdit* word_list_ = nullptr;                                  // that the voice has opened
  VoiceWindow::WordList shown_list_ = VoiceWindow::WordList::None;  // in it
};
