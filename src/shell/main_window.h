#pragma once

#include <QMainWindow>
#include <QTranslator>

#include "base/paths.h"
#include "shell/agent_area.h"
#include "shell/ai/ai_area.h"
#include "shell/assist_area.h"
#include "shell/bottom_docks.h"
#include "shell/browser_area.h"
#include "shell/canvas_services.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_side_windows.h"
#include "shell/files/project_files.h"
#include "shell/look/messenger.h"
#include "shell/project_pane.h"
#include "shell/search/line_jump_window.h"
#include "shell/search/search_session.h"
#include "shell/settings.h"
#include "shell/shutdown.h"
#include "shell/spoken_window.h"
#include "shell/usage_counters.h"
#include "shell/video_area.h"
#include "shell/voice/listening_area.h"
#include "shell/voice/voice_area.h"

class CanvasMdiArea;
class FileTabBar;
class MainMenuBar;
class QSplitter;

// The program's one main window. It joins areas such as BottomDocks: each owns the services and
// widgets of one purpose and connects them with one another and with its menu entries. What an area
// tells the others is connected here.
class MainWindow : public QMainWindow {
  Q_OBJECT
 public:
  // `up_res_path` is the resource folder; `input_directory_path`, when not empty, the folder that
  // the user wants to work in.
  explicit MainWindow(
      const QString& up_res_path, const QString& input_directory_path = {},
      const BrowserPlaces& browser_places = usual_browser_places(QSysInfo::kernelType()));
  ~MainWindow() override;

  void set_size_800();
  void show_and_raise();
  // For whoever has nobody to answer a question.
  void close_unasked();

 signals:
  // All has ended that the window had started.
  void closed();

 protected:
  bool focusNextPrevChild(bool next) override;
  void keyPressEvent(QKeyEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;

 private:
  void set_up();
  void set_signal();
  void join_areas();
  void join_tools();
  void count_usage();
  void set_shutdown();
  void load_words();
  void set_layout();
  void translate_toolkit();
  // The keyboard does, in the order in which the panes stand in the window.
  void go_to_next_pane();
  // False while text is not on disk; the user is asked then.
  bool may_close();

  QTranslator translator_;  // for the toolkit's own dialogs
  CanvasServices canvas_services_;
  Settings settings_;
  Messenger messenger_{*this, canvas_services_.state};

  MainMenuBar* const menu_bar_;
  FileTabBar* const tab_bar_;
  CanvasMdiArea* const mdi_area_;
  QWidget* const mdi_tab_widget_;  // the canvases with their tabs
  QSplitter* const Splitter_;

  CanvasRegistry canvas_registry_{canvas_services_, *mdi_area_, *tab_bar_};
  CanvasSideWindows side_windows_{canvas_registry_, *mdi_tab_widget_};
  ProjectFiles project_files_{canvas_services_, messenger_, canvas_registry_};
  ProjectPane project_pane_{canvas_services_, messenger_, *menu_bar_, canvas_registry_,
                            project_files_};
  BottomDocks bottom_docks_{*this, *menu_bar_, canvas_services_};
  SpokenWindow spoken_window_{
      {canvas_services_, *menu_bar_, *tab_bar_, canvas_registry_, project_pane_, bottom_docks_,
       search_session_, voice_area_, ai_area_},
      this};
  VoiceArea voice_area_{*this, *Splitter_, *menu_bar_, canvas_services_, spoken_window_};
  ListeningArea listening_area_{*this, *menu_bar_, canvas_services_, messenger_, voice_area_};
  AssistArea assist_area_{canvas_services_, messenger_, *mdi_tab_widget_};
  SearchSession search_session_{canvas_services_, canvas_registry_};
  LineJumpWindows line_jump_windows_;
  AiArea ai_area_;
  AgentArea agent_area_{canvas_services_, ai_area_, bottom_docks_, usual_scraper_folder()};
  BrowserArea browser_area_;
  VideoArea video_area_{canvas_services_};
  UsageCounters usage_counters_;
  Shutdown shutdown_;
  bool closes_anyway_ = false;
};
