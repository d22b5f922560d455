#include "shell/bottom_docks.h"

#include <QMainWindow>
#include <QPushButton>

#include "canvas/canvas_scene.h"
#include "run/console/console_dock.h"
#include "run/console/dock_height.h"
#include "run/debugger/debugger_panel.h"
#include "run/project_runner_dock.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/look/main_menu_bar.h"

namespace {

// Docks can lie behind one another.
bool is_in_sight(const QDockWidget* dock) { return dock && !dock->visibleRegion().isEmpty(); }

void show_dock(QDockWidget& dock, bool shows) {
  dock.setVisible(shows);
  if (shows) dock.raise();
}

}  // namespace

BottomDocks::BottomDocks(QMainWindow& window, const MainMenuBar& menu_bar, CanvasHost& host)
    : project_runner(host, [this]() -> ConsoleOutputDock& { return console_output_window(); }),
      debugger(host, project_runner.scrapers),
      window_(window),
      host_(host) {
  connect_menu(menu_bar);
  crossing_timer_.setSingleShot(true);
  crossing_timer_.setInterval(400);
  crossing_timer_.callOnTimeout(this, &BottomDocks::clear_offered_words);
  connect(&debugger, &Debugger::top_text_told, &project_runner, &ProjectRunner::top_text_told);
  connect(&debugger, &Debugger::starting, this, [this] {
    show_debugger(true);
    if (!console_output_window_ || console_output_window_->isFloating()) return;
    // The toolkit would give the keyboard to the folders.
    if (console_output_window_->isAncestorOf(window_.focusWidget())) debugger_panel_->setFocus();
    console_output_window_->hide();  // or the code would have no room
  });
}

void BottomDocks::connect_menu(const MainMenuBar& menu_bar) {
  connect(menu_bar.view_menu, &QMenu::aboutToShow, this, [this, &menu_bar] {
    menu_bar.console_action->setChecked(is_in_sight(console_output_window_));
    menu_bar.runner_action->setChecked(is_in_sight(&run_code_window()));
    menu_bar.debugger_action->setChecked(is_in_sight(debugger_panel_));
  });
  connect(menu_bar.console_action, &QAction::triggered, this, [this](bool shows) {
    show_dock(console_output_window(), shows);
    if (shows) console_output_window_->activateWindow();
  });
  connect(menu_bar.runner_action, &QAction::triggered, this,
          [this](bool shows) { show_dock(run_code_window(), shows); });
  connect(menu_bar.debugger_action, &QAction::triggered, this, &BottomDocks::show_debugger);
  connect(menu_bar.run_menu, &QMenu::aboutToShow, this,
          [this, &menu_bar] { fill_run_menu(*menu_bar.run_menu); });
}

// All that the buttons do, for whoever has no hand on the mouse.
void BottomDocks::fill_run_menu(QMenu& menu) {
  menu.clear();
  const auto add_buttons_of = [&menu](const QDockWidget& dock) {
    for (QPushButton* button : dock.findChildren<QPushButton*>())
      menu.addAction(button->text(), button, &QPushButton::click)->setEnabled(button->isEnabled());
  };
  add_buttons_of(run_code_window());
  if (!debugger_panel_ || debugger_panel_->isHidden()) return;
  menu.addSeparator();
  add_buttons_of(*debugger_panel_);
}

void BottomDocks::add_dock(QDockWidget* dock) {
  window_.addDockWidget(Qt::BottomDockWidgetArea, dock);
  const auto make_room = [this, dock](bool is_visible) {
    if (!is_visible) return;
    if (dock == console_output_window_) console_output_window_->take_height();
    keep_room_for_code(window_, *window_.findChild<CanvasMdiArea*>());
  };
  // Unlike the dock, its action tells nothing when the window was minimised for a while. The dock
  // has its height only later.
  connect(dock->toggleViewAction(), &QAction::toggled, this, make_room, Qt::QueuedConnection);
  connect(dock, &QDockWidget::topLevelChanged, dock, [dock](bool is_floating) {
    if (!is_floating) dock->raise();  // the toolkit puts it back behind the others
  });
}

QList<QDockWidget*> BottomDocks::docks_in_sight() const {
  QList<QDockWidget*> docks{console_output_window_, run_code_window_, debugger_panel_};
  docks.removeIf(std::not_fn(is_in_sight));
  return docks;
}

ProjectRunnerDock& BottomDocks::run_code_window() {
  if (run_code_window_) return *run_code_window_;
  run_code_window_ = new ProjectRunnerDock(project_runner, debugger, host_.state);
  add_dock(run_code_window_);
  return *run_code_window_;
}

ConsoleOutputDock& BottomDocks::console_output_window() {
  if (console_output_window_) return *console_output_window_;
  console_output_window_ = new ConsoleOutputDock(
      host_.state, ui_text("console output window", "控制台").in(host_.state.language));
  place_console();
  follow_folder();
  connect(console_output_window_, &ConsoleOutputDock::processes_closing, &project_runner,
          &ProjectRunner::close_processes);
  run_code_window().take_answers_from(*console_output_window_->console_output);
  connect(console_output_window_->console_output, &ConsoleText::anchorClicked, &project_runner,
          &ProjectRunner::open_file_at_line);
  connect(console_output_window_, &ConsoleOutputDock::command_finished, this,
          &BottomDocks::command_finished);
  connect(console_output_window_, &ConsoleOutputDock::pointer_entered, &crossing_timer_,
          qOverload<>(&QTimer::start));
  return *console_output_window_;
}

// They would be in the way of whoever reads the console, but not of him who only crosses it on his
// way to them.
void BottomDocks::clear_offered_words() {
  if (!console_output_window_->underMouse()) return;
  host_.word_helpers().hide_words();
  host_.word_helpers().clear_candidates();
}

// Above the runner.
void BottomDocks::place_console() {
  add_dock(console_output_window_);
  console_output_window_->reDockConsoleWindow(&run_code_window());
  console_output_window_->hide();
  if (console_output_window_->has_floated()) console_output_window_->setFloating(true);
  const auto share_room = [this] {
    if (debugger_panel_) debugger_panel_->take_height();
  };
  connect(console_output_window_, &QDockWidget::visibilityChanged, this, share_room,
          Qt::QueuedConnection);  // the room is given away only later
}

void BottomDocks::show_debugger(bool shows) {
  if (!debugger_panel_) {
    // The console gets its place before there are tabs. Were they put together anew, the toolkit
    // could leave the old bar, which is empty, in front of the new one.
    console_output_window();
    debugger_panel_ = new DebuggerPanel(debugger, host_);
    add_dock(debugger_panel_);
    window_.tabifyDockWidget(&run_code_window(), debugger_panel_);
    connect(debugger_panel_->output_text, &ConsoleText::anchorClicked, &project_runner,
            &ProjectRunner::open_file_at_line);
  }
  show_dock(*debugger_panel_, shows);
}

void BottomDocks::follow_folder() {
  if (console_output_window_) console_output_window_->set_folder(host_.state.folder_path);
}

bool BottomDocks::leave_program() {
  const bool is_there = project_runner.is_running() || is_in_sight(console_output_window_);
  if (!project_runner.in_running_program || !is_there) return false;
  project_runner.stop();
  put_away(console_output_window());
  return true;
}

bool BottomDocks::leave_debugger() {
  if (!debugger.in_debugging) return false;
  debugger.close_process();
  put_away(*debugger_panel_);
  return true;
}

// The toolkit would give the keyboard to the folders.
void BottomDocks::put_away(QDockWidget& dock) {
  const CanvasScene* scene = host_.get_non_folder_the_last_paint_scene();
  if (scene && dock.isAncestorOf(window_.focusWidget()))
    host_.show_hidden_canvas(scene->canvas_widget());
  dock.hide();
}

void BottomDocks::close_processes() {
  if (console_output_window_) console_output_window_->close_processes();
  debugger.close_process();
  project_runner.wait_for_programs();
  debugger.wait_for_program();
}
