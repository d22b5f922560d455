#include "shell/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLibraryInfo>
#include <QMimeData>
#include <QSessionManager>
#include <QSplitter>
#include <QTimer>
#include <QVBoxLayout>
#include <QWindow>

#include "base/background.h"
#include "base/system_opener.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/search/scene_words.h"
#include "run/console_dock.h"
#include "run/debugger_panel.h"
#include "run/project_runner_dock.h"
#include "shell/canvas_sub_window.h"
#include "shell/file_docks.h"
#include "shell/file_tab_bar.h"
#include "shell/main_menu_bar.h"
#include "shell/press_watcher.h"
#include "shell/tool_panel.h"
#include "voice/word_lists.h"

namespace {

QString first_file(const QMimeData& data) { return data.urls().value(0).toLocalFile(); }

}  // namespace

MainWindow::MainWindow(const QString& up_res_path, const QString& input_directory_path)
    : settings_(up_res_path + "/Plenwick_res", canvas_services_.state),
      menu_bar_(new MainMenuBar(canvas_services_.state, up_res_path + "/Plenwick_res")),
      tab_bar_(new FileTabBar),
      mdi_area_(new CanvasMdiArea(ui_text("Drop a Python file here", "把 Python 文件拖到这里")
                                      .in(canvas_services_.state.language))),
      mdi_tab_widget_(new QWidget),
      Splitter_(new QSplitter),
      file_canvas_view_(new CanvasView(canvas_services_)),
      file_canvas_scene_(*new FolderScene(canvas_services_, file_canvas_view_)),
      tool_panel_(new ToolPanel(ProjectFolder::default_folder())) {
  CanvasHostState& state = canvas_services_.state;
  state.up_res_path = up_res_path;
  state.pics_path = up_res_path + "/Plenwick_pics";
  set_up();
  load_words();
  // The window comes up first.
  QTimer::singleShot(0, this, [this, input_directory_path] {
    run_code_window();
    project_folder_.begin(input_directory_path);
  });
}

MainWindow::~MainWindow() {
  hide();
  mdi_area_->disconnect(&canvas_registry_);
  tab_bar_->disconnect(&canvas_registry_);
  delete takeCentralWidget();  // canvases need what they talk to
}

void MainWindow::set_up() {
  setWindowTitle("AI Assistant");
  setAcceptDrops(true);
  translate_toolkit();
  set_signal();
  connect_folders();
  set_layout();
  setMenuBar(menu_bar_);  // waits for the fonts, which another thread looks for
  connect_docks();
}

void MainWindow::set_signal() {
  connect(menu_bar_->open_file_action, &QAction::triggered, this,
          [this] { project_files_.open_py_file(); });
  connect(menu_bar_->close_action, &QAction::triggered, this, &MainWindow::close);
  const auto choose_language = [this](QAction* action, void (Settings::*choose)()) {
    connect(action, &QAction::triggered, this, [this, choose] {
      (settings_.*choose)();
      translate_toolkit();
      messenger_.show_message(ui_text("What is already open changes at the next start.",
                                      "已打开的内容将在下次启动时更改。"));
    });
  };
  choose_language(menu_bar_->English_action, &Settings::set_english);
  choose_language(menu_bar_->zh_action, &Settings::set_chinese);
  connect(menu_bar_, &MainMenuBar::display_mode_chosen, &settings_, &Settings::set_display_mode);

  connect(&settings_, &Settings::display_modes_changed, this, [this] {
    for (const CanvasWidget* canvas : canvas_registry_.canvas_widgets())
      canvas->canvas_scene()->update();
  });
  connect(&settings_, &Settings::mode_switched_on, this,
          [this](const UiText& message) { messenger_.message_box({.text = message}); });
  connect(&settings_, &Settings::write_failed, &messenger_, &Messenger::show_tips);

  connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& session) {
    if (!may_close() && session.allowsInteraction()) session.cancel();
  });
  shutdown_.add(std::chrono::seconds(1),
                [this](auto deadline) { settings_.finish_writing(deadline); });
}

void MainWindow::connect_folders() {
  const auto on_menu = [this](const QAction* action, auto* service, auto operation) {
    connect(action, &QAction::triggered, service, [=] { (service->*operation)(); });
  };
  on_menu(menu_bar_->new_canvas_action, &new_files_, &NewFiles::create_empty_canvas);
  on_menu(menu_bar_->open_folder_action, &project_folder_,
          &ProjectFolder::open_history_of_folder_or_open_input_folder);
  on_menu(menu_bar_->open_source_folder_action, &project_folder_,
          &ProjectFolder::open_source_folder);

  connect(&file_canvas_scene_, &FolderScene::file_chosen, this, &MainWindow::open_file);
  connect(&file_canvas_scene_, &FolderScene::menu_wanted, &folder_commands_,
          &FolderCommands::show_menu);
  connect(&new_files_, &NewFiles::made, &file_canvas_scene_, &FolderScene::show_path);
  connect(&folder_commands_, &FolderCommands::folder_changed, &file_canvas_scene_,
          &FolderScene::show_path);
  connect(&folder_commands_, &FolderCommands::search_wanted, &search_session_,
          &SearchSession::open_search_window);
  // A disk in the network does not tell what others do in the folder.
  connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState now) {
    if (now == Qt::ApplicationActive) project_folder_.open_folder_renew();
  });
  connect(&canvas_registry_, &CanvasRegistry::active_canvas_changed, this, [this] {
    const CanvasWidget* canvas = canvas_registry_.get_active_canvas_widget();
    file_canvas_scene_.mark_file(canvas ? canvas->widget_file_path : QString());
    if (canvas) canvas->canvas_scene()->words().collect_classfied_words_of_onefile_to_complete();
    project_folder_.save_scenes_state();
  });
  shutdown_.add(std::chrono::seconds(1),
                [this](auto deadline) { project_folder_.finish_writing(deadline); });
  shutdown_.add(std::chrono::seconds(1), [this](auto) { line_jump_windows_.close_all(); });
}

// Python files are for a canvas, all others for the programs that the desktop has for them.
void MainWindow::open_file(const QString& path) {
  if (path.endsWith(".py")) return project_files_.open_py_file(path);
  open_path_in_system(path, this, [this](const UiText& error) { messenger_.show_tips(error); });
}

void MainWindow::load_words() {
  connect(&project_files_, &ProjectFiles::file_read, &project_words_,
          &ProjectWords::count_words_in_file);
  const QString folder = canvas_services_.state.up_res_path + "/Plenwick_res";
  const auto load = [folder] { return load_all_word_lists(folder); };
  in_background(this, load, [this](const WordLists& lists) {
    canvas_services_.shared_completion.all_words_to_complete = lists.all_words_to_complete;
  });
}

void MainWindow::translate_toolkit() {
  QCoreApplication::removeTranslator(&translator_);
  const QString folder = QLibraryInfo::path(QLibraryInfo::TranslationsPath);
  if (canvas_services_.state.language == Language::Chinese &&
      translator_.load("qtbase_zh_CN", folder))
    QCoreApplication::installTranslator(&translator_);
}

// From the outside in: what moves with its content into another widget is styled once more.
void MainWindow::set_layout() {
  auto* centre = new QWidget;
  setCentralWidget(centre);
  auto* panes = new QHBoxLayout(centre);
  panes->setSpacing(0);
  panes->setContentsMargins(0, 0, 0, 0);
  panes->addLayout(make_handles());  // in a dock area each would bring a thick separator
  panes->addWidget(Splitter_);

  auto* folders = new AutoHideFileDock(*this, *mdi_area_, true);
  folders->setFeatures(QDockWidget::NoDockWidgetFeatures);
  folders->setTitleBarWidget(new QWidget);
  Splitter_->setHandleWidth(0);
  Splitter_->addWidget(folders);
  Splitter_->addWidget(mdi_tab_widget_);
  Splitter_->setStretchFactor(1, 1);
  Splitter_->setSizes({300, 500});
  auto* tools_and_folders = new QWidget;
  folders->setWidget(tools_and_folders);
  auto* side = new QVBoxLayout(tools_and_folders);
  side->setContentsMargins(10, 0, 10, 0);
  side->setSpacing(8);
  side->addWidget(tool_panel_);
  side->addWidget(file_canvas_view_, 1);

  auto* column = new QVBoxLayout(mdi_tab_widget_);
  column->setSpacing(0);
  column->setContentsMargins(0, 0, 0, 0);
  column->addWidget(mdi_area_);
  auto* row = new QHBoxLayout;
  row->addStretch();
  row->addWidget(tab_bar_);
  column->addLayout(row);
}

void MainWindow::connect_docks() {
  connect(menu_bar_->view_menu, &QMenu::aboutToShow, this, [this] {
    menu_bar_->console_action->setChecked(console_output_window_ &&
                                          !console_output_window_->isHidden());
    menu_bar_->runner_action->setChecked(!run_code_window().isHidden());
    menu_bar_->debugger_action->setChecked(debugger_panel_ && !debugger_panel_->isHidden());
  });
  connect(menu_bar_->console_action, &QAction::triggered, this,
          [this](bool shows) { console_output_window().setVisible(shows); });
  connect(menu_bar_->runner_action, &QAction::triggered, this,
          [this](bool shows) { run_code_window().setVisible(shows); });
  connect(menu_bar_->debugger_action, &QAction::triggered, this, &MainWindow::show_debugger);
  connect(&debugger_, &Debugger::starting, this, [this] {
    // Or the code would have no room.
    if (console_output_window_ && !console_output_window_->isFloating())
      console_output_window_->hide();
    show_debugger(true);
  });
  connect(&project_runner_, &ProjectRunner::top_text_told, &messenger_, &Messenger::set_top_text);
  connect(&canvas_registry_, &CanvasRegistry::active_canvas_changed, &project_runner_.trace,
          &RunTrace::mark_executed_lines);
  connect(tool_panel_, &ToolPanel::tool_chosen, &project_runner_,
          &ProjectRunner::try_run_python_project);
  connect(&file_canvas_scene_, &FolderScene::folder_read, tool_panel_, &ToolPanel::renew);
  shutdown_.add(std::chrono::seconds(3), [this](auto) {
    if (console_output_window_) console_output_window_->close_processes();
    debugger_.close_process();
    project_runner_.wait_for_programs();
    debugger_.wait_for_program();
  });
}

ProjectRunnerDock& MainWindow::run_code_window() {
  if (run_code_window_) return *run_code_window_;
  run_code_window_ = new ProjectRunnerDock(project_runner_, debugger_, canvas_services_.state);
  addDockWidget(Qt::BottomDockWidgetArea, run_code_window_);
  return *run_code_window_;
}

ConsoleOutputDock& MainWindow::console_output_window() {
  if (console_output_window_) return *console_output_window_;
  const CanvasHostState& state = canvas_services_.state;
  console_output_window_ = new ConsoleOutputDock(state, "console output window");
  addDockWidget(Qt::BottomDockWidgetArea, console_output_window_);
  const bool has_debugger = tabifiedDockWidgets(&run_code_window()).contains(debugger_panel_);
  const bool is_debugger_in_front = has_debugger && !debugger_panel_->visibleRegion().isEmpty();
  console_output_window_->reDockConsoleWindow(run_code_window_);
  if (has_debugger) tabifyDockWidget(run_code_window_, debugger_panel_);
  if (!is_debugger_in_front) run_code_window_->raise();
  console_output_window_->hide();
  const auto share_room = [this](bool is_visible) {
    if (!is_visible && debugger_panel_) debugger_panel_->take_height();
  };
  connect(console_output_window_, &QDockWidget::visibilityChanged, this, share_room,
          Qt::QueuedConnection);  // the console still counts when it tells
  connect(console_output_window_, &ConsoleOutputDock::processes_closing, &project_runner_,
          &ProjectRunner::close_processes);
  connect(console_output_window_->console_output, &ConsoleText::anchorClicked, &project_runner_,
          &ProjectRunner::open_file_at_line);
  const auto follow_folder = [this, &state] {
    console_output_window_->set_folder(state.folder_path);
  };
  follow_folder();
  connect(&file_canvas_scene_, &FolderScene::folder_read, console_output_window_, follow_folder);
  connect(console_output_window_, &ConsoleOutputDock::command_finished, &project_folder_,
          &ProjectFolder::open_folder_renew);
  return *console_output_window_;
}

void MainWindow::show_debugger(bool shows) {
  if (!debugger_panel_) {
    debugger_panel_ = new DebuggerPanel(debugger_, canvas_services_);
    addDockWidget(Qt::BottomDockWidgetArea, debugger_panel_);
    tabifyDockWidget(&run_code_window(), debugger_panel_);
    connect(debugger_panel_->output_text, &ConsoleText::anchorClicked, &project_runner_,
            &ProjectRunner::open_file_at_line);
  }
  debugger_panel_->setVisible(shows);
  if (shows) debugger_panel_->raise();
}

QLayout* MainWindow::make_handles() {
  auto* column = new QVBoxLayout;
  const auto add = [&](const QString& name, void (CanvasSideWindows::*bring_up)()) {
    auto* handle = new FileDockHandle(name);
    column->addWidget(handle);
    connect(handle, &FileDockHandle::touched, this,
            [this, bring_up] { (side_windows_.*bring_up)(); });
  };
  add("image", &CanvasSideWindows::show_image_source_window);
  add("code", &CanvasSideWindows::show_program);
  add("json", &CanvasSideWindows::show_json_window);
  connect(new PressWatcher(mdi_tab_widget_), &PressWatcher::pressed, this,
          [this] { side_windows_.close_image_program_json_window(); });
  return column;
}

void MainWindow::set_size_800() {
  resize(800, 410);
  show_and_raise();
}

void MainWindow::show_and_raise() {
  show();
  raise();
  setFocus();
}

bool MainWindow::event(QEvent* event) {
  // No question may come up behind the search window and others that stay on top.
  const auto stays_on_top = [](const QWindow* window) {
    return window->isVisible() && window->flags() & Qt::WindowStaysOnTopHint;
  };
  if (event->type() == QEvent::WindowBlocked && QGuiApplication::modalWindow() &&
      std::ranges::any_of(QGuiApplication::topLevelWindows(), stays_on_top))
    QGuiApplication::modalWindow()->setFlag(Qt::WindowStaysOnTopHint);
  return QMainWindow::event(event);
}

void MainWindow::changeEvent(QEvent* event) {
  QMainWindow::changeEvent(event);
  if (event->type() == QEvent::WindowStateChange) search_session_.follow_main_window(windowState());
}

// What the widget with the focus has left over.
void MainWindow::keyPressEvent(QKeyEvent* event) {
  QMainWindow::keyPressEvent(event);
  CanvasWidget* canvas = canvas_registry_.get_active_canvas_widget();
  if (!canvas) return;
  if (event->key() == Qt::Key_Escape) canvas->hide_search_line();
  if (event->key() == Qt::Key_F && event->modifiers() == Qt::ControlModifier)
    canvas->search_bar().open_singal_scene_text_search();
}

void MainWindow::dragEnterEvent(QDragEnterEvent* event) {
  if (first_file(*event->mimeData()).endsWith(".py"))
    event->acceptProposedAction();
  else
    event->ignore();
}

void MainWindow::dropEvent(QDropEvent* event) {
  project_files_.open_py_file(first_file(*event->mimeData()));
}

void MainWindow::closeEvent(QCloseEvent* event) {
  if (!may_close()) return event->ignore();
  for (QWidget* window : QApplication::topLevelWidgets()) window->hide();
  shutdown_.close_self();
  event->accept();
  emit closed();
}

bool MainWindow::may_close() {
  if (closes_anyway_) return true;
  const QList<CanvasWidget*> canvases = canvas_registry_.canvas_widgets();
  for (const CanvasWidget* canvas : canvases) canvas->canvas_scene()->saving().try_again();
  const QDeadlineTimer deadline(FileWriter::patience);  // for all: their writers work side by side
  UiText errors;
  for (const CanvasWidget* canvas : canvases) {
    const Result<> saved = canvas->canvas_scene()->saving().save_before_closing(deadline);
    if (saved) continue;
    errors.english += saved.error().english + '\n';
    errors.chinese += saved.error().chinese + '\n';
  }
  if (errors == UiText()) return true;
  const Messenger::Question question{
      .text = {errors.english + "\nClose all the same? What is not saved will be lost.",
               errors.chinese + "\n仍要关闭吗？未保存的内容将会丢失。"},
      .accept_word = ui_text("Close", "关闭"),
      .cancel_word = ui_text("Cancel", "取消"),
      .cancel_is_default = true};
  messenger_.message_box(question, [this](std::optional<bool> closes, const QString&) {
    closes_anyway_ = closes.value_or(false);
    if (closes_anyway_) close();
  });
  return false;
}
