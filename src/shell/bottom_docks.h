#pragma once

#include "run/debugger/debugger.h"
#include "run/programs/project_runner.h"

class ConsoleOutputDock;
class DebuggerPanel;
class MainMenuBar;
class QDockWidget;
class QMenu;
class ProjectRunnerDock;
class QMainWindow;

// What runs the user's programs, and the docks for it at the lower edge of the window: console,
// runner and debugger. A dock is made when it is needed: each takes a tenth of the start.
class BottomDocks : public QObject {
  Q_OBJECT
 public:
  // The entries of the View menu show and hide the docks.
  BottomDocks(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host);

  ProjectRunner project_runner;
  Debugger debugger;

  ProjectRunnerDock& run_code_window();
  QList<QDockWidget*> docks_in_sight() const;
  // The console's commands run in the project folder, which is another one now.
  void follow_folder();
  // The user goes on in the code: the programs end, and their dock goes. False when there was none.
  bool leave_program();
  bool leave_debugger();
  // Until nothing runs any more; for the end of the window.
  void close_processes();

 signals:
  // In the console; it may have changed files.
  void command_finished();

 private:
  void connect_menu(const MainMenuBar& menu_bar);
  void fill_run_menu(QMenu& menu);
  void add_dock(QDockWidget* dock);
  ConsoleOutputDock& console_output_window();
  void clear_offered_words();
  void place_console();
  void show_debugger(bool shows);
  void put_away(QDockWidget& dock);

  QMainWindow& window_;
  CanvasHost& host_;
  ProjectRunnerDock* run_code_window_ = nullptr;
  ConsoleOutputDock* console_output_window_ = nullptr;
  DebuggerPanel* debugger_panel_ = nullptr;
  QTimer crossing_timer_;  // since the pointer has come into the console
};
