#pragma once

#include <QMainWindow>
#include <QTranslator>

#include "run/debugger.h"
#include "run/project_runner.h"
#include "shell/canvas_registry.h"
#include "shell/canvas_services.h"
#include "shell/canvas_side_windows.h"
#include "shell/folder_commands.h"
#include "shell/line_jump_window.h"
#include "shell/messenger.h"
#include "shell/name_dialog.h"
#include "shell/new_files.h"
#include "shell/project_files.h"
#include "shell/project_folder.h"
#include "shell/search_session.h"
#include "shell/settings.h"
#include "shell/shutdown.h"
#include "voice/word_counts.h"

class CanvasMdiArea;
class CanvasView;
class ConsoleOutputDock;
class DebuggerPanel;
class FileTabBar;
class MainMenuBar;
class ProjectRunnerDock;
class QSplitter;
class ToolPanel;

// The program's one main window. It joins the services that do the work, each of which knows only
// what it needs.
class MainWindow : public QMainWindow {
  Q_OBJECT
 public:
  // `up_res_path` is the resource folder; `input_directory_path`, when not empty, the folder that
  // the user wants to work in.
  explicit MainWindow(const QString& up_res_path, const QString& input_directory_path = {});
  ~MainWindow() override;

  void set_size_800();
  void show_and_raise();

 signals:
  // All has ended that the window had started.
  void closed();

 protected:
  bool event(QEvent* event) override;
  void changeEvent(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void closeEvent(QCloseEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;

 private:
  void set_up();
  void set_signal();
  void connect_folders();
  void open_file(const QString& path);
  void load_words();
  void set_layout();
  void connect_docks();
  // These are made when they are needed: each takes a tenth of the start.
  ConsoleOutputDock& console_output_window();
  ProjectRunnerDock& run_code_window();
  void show_debugger(bool shows);
  void translate_toolkit();
  // Of the windows that belong to the current canvas.
  QLayout* make_handles();
  // False while text is not on disk; the user is asked then.
  bool may_close();

  QTranslator translator_;  // for the toolkit's own dialogs
  CanvasServices canvas_services_{
      *this,
      messenger_,
      {&project_files_, &canvas_registry_, &search_session_, &line_jump_windows_, &debugger_}};
  Settings settings_;
  Messenger messenger_{*this, canvas_services_.state};
  NameDialog name_dialog_{*this};

  MainMenuBar* const menu_bar_;
  FileTabBar* const tab_bar_;
  CanvasMdiArea* const mdi_area_;
  QWidget* const mdi_tab_widget_;  // the canvases with their tabs
  QSplitter* const Splitter_;
  CanvasView* const file_canvas_view_;  // of the project's folders
  FolderScene& file_canvas_scene_;
  ConsoleOutputDock* console_output_window_ = nullptr;
  ProjectRunner project_runner_{canvas_services_,
                                [this]() -> ConsoleOutputDock& { return console_output_window(); }};
  ProjectRunnerDock* run_code_window_ = nullptr;
  Debugger debugger_{canvas_services_};
  DebuggerPanel* debugger_panel_ = nullptr;
  ToolPanel* const tool_panel_;

  CanvasRegistry canvas_registry_{canvas_services_, *mdi_area_, *tab_bar_};
  ProjectFiles project_files_{canvas_services_, canvas_registry_};
  ProjectFolder project_folder_{canvas_services_, canvas_registry_, file_canvas_scene_};
  NewFiles new_files_{canvas_services_, name_dialog_, project_files_};
  FolderCommands folder_commands_{file_canvas_scene_, canvas_registry_, messenger_, name_dialog_,
                                  new_files_};
  ProjectWords project_words_;
  CanvasSideWindows side_windows_{canvas_registry_};
  SearchSession search_session_{canvas_services_, canvas_registry_};
  LineJumpWindows line_jump_windows_;
  Shutdown shutdown_;
  bool closes_anyway_ = false;
};
