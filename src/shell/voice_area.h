#pragma once

#include "voice/recogniser_link.h"
#include "voice/voice_session.h"
#include "voice/voice_widgets.h"
#include "voice/voice_window.h"
#include "voice/word_counts.h"

class MainMenuBar;
class QDockWidget;
class QMainWindow;
class QSplitter;
class VoicePane;
struct WordLists;

// Speech, from the recogniser's pipe into the text, and the words that are offered to whoever
// speaks or types. Each widget is made when it is needed.
class VoiceArea : public QObject, private VoiceWindow {
  Q_OBJECT
 public:
  // The voice's own pane becomes the last of `panes`.
  VoiceArea(QMainWindow& window, QSplitter& panes, const MainMenuBar& menu_bar, CanvasHost& host);

  ProjectWords project_words;
  VoiceWidgets widgets;
  VoiceSession session;

  // Listens to a pipe in the folder `res_path` from now on.
  void begin(const QString& res_path);
  void close() { link_.reset(); }

 private:
  VoiceLineEdit& zimu_input_edit() override;

  void connect_docks(const MainMenuBar& menu_bar);
  void follow_session();
  void follow_focus();
  void show_pane();
  void show_hint();

  QMainWindow& window_;
  QSplitter& panes_;
  CanvasHost& host_;
  std::unique_ptr<RecogniserLink> link_;
  VoicePane* pane_ = nullptr;
  QDockWidget* dock_widget_buquan_ = nullptr;
  QDockWidget* dock_widget_zuheci_ = nullptr;
};
