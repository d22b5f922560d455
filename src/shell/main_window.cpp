#include "shell/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QLibraryInfo>
#include <QMimeData>
#include <QSessionManager>
#include <QShortcut>
#include <QSplitter>
#include <QTimer>
#include <QVBoxLayout>

#include "base/background.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/search/scene_search_bar.h"
#include "canvas/search/scene_words.h"
#include "run/project_runner_dock.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/files/tool_panel.h"
#include "shell/files/tool_request.h"
#include "shell/files/unsaved_texts.h"
#include "shell/look/main_menu_bar.h"
#include "voice/words/word_lists.h"

namespace {

QString first_file(const QMimeData& data) { return data.urls().value(0).toLocalFile(); }

// As the menu key does, which many keyboards don't have.
void open_context_menu() {
  QWidget* focus = QApplication::focusWidget();
  if (!focus) return;
  const QPoint place = focus->inputMethodQuery(Qt::ImCursorRectangle).toRect().center();
  QContextMenuEvent event(QContextMenuEvent::Keyboard, place, focus->mapToGlobal(place));
  QCoreApplication::sendEvent(focus, &event);
}

}  // namespace

MainWindow::MainWindow(const QString& up_res_path, const QString& input_directory_path,
                       const BrowserPlaces& browser_places)
    : canvas_services_(up_res_path, *this, messenger_,
                       {project_files_, canvas_registry_, search_session_, line_jump_windows_,
                        bottom_docks_, voice_area_, assist_area_, ai_area_}),
      settings_(canvas_services_.state.res_path(), canvas_services_.state),
      menu_bar_(new MainMenuBar(canvas_services_.state)),
      tab_bar_(new FileTabBar),
      mdi_area_(new CanvasMdiArea(ui_text("Click a file on the left or drop a Python file here.\n"
                                          "The File menu makes new files and opens other folders.",
                                          "点击左侧的文件，或把 Python 文件拖到这里。\n"
                                          "“文件”菜单可以新建文件，也可以打开其他文件夹。")
                                      .in(canvas_services_.state.language))),
      mdi_tab_widget_(new QWidget),
      Splitter_(new QSplitter),
      ai_area_(*this, *menu_bar_, canvas_services_, messenger_, project_pane_.name_dialog,
               canvas_services_.state.res_path()),
      browser_area_(browser_places, canvas_services_, messenger_) {
  set_up();
  load_words();
  // The window comes up first.
  QTimer::singleShot(0, this, [this, input_directory_path] {
    assist_area_.set_button(*bottom_docks_.run_code_window().AI_suggestions_button);
    ai_area_.begin();
    listening_area_.begin(canvas_services_.state.res_path());
    project_pane_.project_folder.begin(input_directory_path);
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
  join_areas();
  join_tools();
  count_usage();
  set_shutdown();
  set_layout();
  setMenuBar(menu_bar_);
}

void MainWindow::set_signal() {
  connect(menu_bar_->open_file_action, &QAction::triggered, this,
          [this] { project_files_.open_file(); });
  connect(menu_bar_->close_action, &QAction::triggered, this, &MainWindow::close);
  connect(menu_bar_->next_pane_action, &QAction::triggered, this, &MainWindow::go_to_next_pane);
  new QShortcut(Qt::SHIFT | Qt::Key_F10, this, open_context_menu);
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
  connect(&settings_, &Settings::mode_switched_on, &messenger_, &Messenger::show_tips);
  connect(&settings_, &Settings::write_failed, &messenger_, &Messenger::show_tips);

  connect(qApp, &QGuiApplication::commitDataRequest, this, [this](QSessionManager& session) {
    if (!may_close() && session.allowsInteraction()) session.cancel();
  });
}

void MainWindow::join_areas() {
  connect(&project_pane_.file_canvas_scene, &FolderScene::folder_read, &bottom_docks_,
          &BottomDocks::follow_folder);
  connect(&project_pane_.folder_commands, &FolderCommands::search_wanted, &search_session_,
          &SearchSession::open_search_window);
  connect(&bottom_docks_, &BottomDocks::command_finished, &project_pane_.project_folder,
          &ProjectFolder::open_folder_renew);
  connect(&project_files_, &ProjectFiles::text_file_read, &ai_area_.dock, &AiAreaDock::show_file);
  connect(&ai_area_.dock, &AiAreaDock::file_saved, &project_pane_.project_folder,
          &ProjectFolder::open_folder_renew);
  connect(&canvas_registry_, &CanvasRegistry::active_canvas_changed, &ai_area_,
          &AiArea::name_compared_file);
  connect(&canvas_registry_, &CanvasRegistry::files_moved, &ai_area_, &AiArea::follow_files);
  connect(&canvas_registry_, &CanvasRegistry::files_moved, &agent_area_.answers,
          &AgentAnswers::follow_files);
  connect(&canvas_registry_, &CanvasRegistry::files_moved, &bottom_docks_,
          [this](const QString& old_path, const QString& new_path) {
            bottom_docks_.project_runner.trace.follow_files(old_path, new_path);
            bottom_docks_.project_runner.moves.add(old_path, new_path);
            bottom_docks_.debugger.moves.add(old_path, new_path);
          });
  connect(&voice_area_.session, &VoiceSession::heard_text, &bottom_docks_.debugger,
          &Debugger::text_spoken);
  connect(&canvas_registry_, &CanvasRegistry::canvas_shown, &voice_area_, &VoiceArea::follow_canvas,
          Qt::QueuedConnection);
  connect(tab_bar_, &QTabBar::tabBarClicked, &voice_area_, &VoiceArea::follow_canvas,
          Qt::QueuedConnection);
  connect(&project_pane_.name_dialog, &NameDialog::asked, &spoken_window_,
          &SpokenWindow::show_name);
  connect(&ai_area_, &AiArea::chromium_wanted, &browser_area_, &BrowserArea::open_chromium);
  connect(&ai_area_, &AiArea::web_highlight_wanted, &browser_area_,
          &BrowserArea::show_web_highlight);
  connect(&canvas_registry_, &CanvasRegistry::active_canvas_changed,
          &bottom_docks_.project_runner.trace, &RunTrace::mark_executed_lines);
  connect(&canvas_registry_, &CanvasRegistry::active_canvas_changed, this, [this] {
    // The last canvas would take the keyboard along.
    const QWidget* focus = focusWidget();
    if (!canvas_registry_.get_active_canvas_widget() && (!focus || mdi_area_->isAncestorOf(focus)))
      project_pane_.file_canvas_view->setFocus(Qt::TabFocusReason);
  });
}

// The user's tools, and what they need while they run.
void MainWindow::join_tools() {
  ProjectRunner& runner = bottom_docks_.project_runner;
  const ToolPanel* tools = project_pane_.tool_panel;
  connect(project_pane_.tool_request, &ToolRequest::tool_wanted, &ai_area_,
          &AiArea::vibe_ask_ai_directly);
  connect(tools, &ToolPanel::tool_chosen, &runner, &ProjectRunner::try_run_python_project);
  runner.scrapers = browser_area_.scraper_support();
  runner.scrapers.better_function = [this](const FunctionQuestion& question, const QObject* asker,
                                           const FunctionAnswer& answer) {
    agent_area_.answers.ask_for_function(question, asker, answer);
  };
  connect(&agent_area_, &AgentArea::tools_changed, tools, &ToolPanel::renew);
  connect(&runner, &ProjectRunner::top_text_told, &browser_area_, &BrowserArea::show_program_text);
  connect(&runner, &ProjectRunner::running_changed, &browser_area_, &BrowserArea::follow_program);
  connect(tools, &ToolPanel::chrome_wanted, &browser_area_, &BrowserArea::open_chrome);
  connect(tools, &ToolPanel::chromium_wanted, &browser_area_, &BrowserArea::open_chromium);
  connect(tools, &ToolPanel::video_wanted, &video_area_, &VideoArea::open_video_gen);
  connect(tools, &ToolPanel::web_highlight_wanted, &browser_area_,
          &BrowserArea::show_web_highlight);
}

void MainWindow::count_usage() {
  UsageCounters& counters = usage_counters_;
  connect(&listening_area_, &ListeningArea::recogniser_started, this,
          [&counters](bool has_own_model) {
            ++(has_own_model ? counters.kaldi_use_times : counters.vosk_use_times);
          });
  connect(&listening_area_, &ListeningArea::word_taught, this,
          [&counters] { ++counters.create_similar_words_times; });
  connect(&bottom_docks_.project_runner, &ProjectRunner::traced, this,
          [&counters](bool has_values, bool has_paths) {
            counters.trace_para_use_times += has_values;
            counters.trace_path_use_times += has_paths;
          });
  connect(&video_area_, &VideoArea::generation_wanted, this,
          [&counters] { ++counters.movie_create_press_times; });
  connect(&browser_area_, &BrowserArea::score_changed, this,
          [&counters] { ++counters.highlight_use_times; });
}

void MainWindow::set_shutdown() {
  using std::chrono_literals::operator""s;
  shutdown_.add(1s, [this](auto deadline) { settings_.finish_writing(deadline); });
  shutdown_.add(1s,
                [this](auto deadline) { project_pane_.project_folder.finish_writing(deadline); });
  shutdown_.add(1s, [this](auto deadline) { ai_area_.keep_text(deadline); });
  shutdown_.add(3s, [this](auto deadline) {
    const QDateTime now = QDateTime::currentDateTimeUtc();
    ai_area_.close(usage_counters_.report(canvas_services_.state, now), deadline);
  });
  shutdown_.add(3s, [this](auto deadline) { assist_area_.close(deadline); });
  shutdown_.add(1s, [this](auto) { listening_area_.close(); });
  shutdown_.add(1s, [this](auto) { browser_area_.close(); });
  shutdown_.add(3s, [this](auto) { video_area_.close(); });
  shutdown_.add(1s, [this](auto) { line_jump_windows_.close_all(); });
  shutdown_.add(3s, [this](auto) { bottom_docks_.close_processes(); });
}

void MainWindow::load_words() {
  connect(&project_files_, &ProjectFiles::file_read, &voice_area_.project_words,
          &ProjectWords::count_words_in_file);
  connect(&canvas_registry_, &CanvasRegistry::active_canvas_changed, this, [this] {
    const CanvasWidget* canvas = canvas_registry_.get_active_canvas_widget();
    if (!canvas) return;
    assist_area_.follow_canvas(*canvas->canvas_scene());
    canvas->canvas_scene()->words().collect_classfied_words_of_onefile_to_complete();
  });
  const auto load = [folder = canvas_services_.state.res_path()] {
    return load_all_word_lists(folder);
  };
  in_background(this, load, [this](const WordLists& lists) {
    canvas_services_.shared_completion.all_words_to_complete = lists.all_words_to_complete;
    voice_area_.widgets.vocabularies = lists;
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
  // Docks would have thick separators.
  panes->addLayout(side_windows_.make_handles(canvas_services_.state.language));
  panes->addWidget(Splitter_);

  auto* tools_and_folders = new QWidget;
  Splitter_->setHandleWidth(0);
  Splitter_->addWidget(tools_and_folders);
  Splitter_->addWidget(mdi_tab_widget_);
  Splitter_->setStretchFactor(1, 1);
  Splitter_->setSizes({300, 500});
  project_pane_.set_layout(*tools_and_folders);

  auto* column = new QVBoxLayout(mdi_tab_widget_);
  column->setSpacing(0);
  column->setContentsMargins(0, 0, 0, 0);
  column->addWidget(mdi_area_);
  auto* row = new QHBoxLayout;
  row->addStretch();
  row->addWidget(tab_bar_);
  column->addLayout(row);
}

void MainWindow::go_to_next_pane() {
  CanvasWidget* canvas = canvas_registry_.get_active_canvas_widget();
  QWidget* folders = project_pane_.file_canvas_view;
  QList<QWidget*> panes{folders};
  if (canvas) panes += canvas;
  panes += ai_area_.dock.panes_in_sight();
  for (QDockWidget* dock : bottom_docks_.docks_in_sight()) panes += dock;
  const QWidget* focus = QApplication::focusWidget();
  const auto current = std::ranges::find_if(
      panes, [focus](const QWidget* pane) { return pane == focus || pane->isAncestorOf(focus); });
  QWidget* next = panes.value(current - panes.begin() + 1, folders);
  if (next == canvas) return canvas_registry_.show_hidden_canvas(canvas);
  next->raise();  // a dock can be a window of its own
  next->activateWindow();
  next->setFocus(Qt::TabFocusReason);
}

// From a closed dock, the toolkit would lead to the first line in the window.
bool MainWindow::focusNextPrevChild(bool next) {
  const QWidget* dock = focusWidget();
  while (dock && !qobject_cast<const QDockWidget*>(dock)) dock = dock->parentWidget();
  if (!dock || !dock->isHidden()) return QMainWindow::focusNextPrevChild(next);
  if (CanvasWidget* canvas = canvas_registry_.get_active_canvas_widget())
    canvas_registry_.show_hidden_canvas(canvas);
  else
    project_pane_.file_canvas_view->setFocus(Qt::TabFocusReason);
  return true;
}

void MainWindow::set_size_800() {
  resize(800, 410);
  show_and_raise();
}

void MainWindow::show_and_raise() {
  show();
  raise();
  project_pane_.file_canvas_view->setFocus();
}

// What the widget with the focus has left over.
void MainWindow::keyPressEvent(QKeyEvent* event) {
  QMainWindow::keyPressEvent(event);
  CanvasWidget* canvas = canvas_registry_.get_active_canvas_widget();
  if (!canvas) return;
  if (event->key() == Qt::Key_Escape) {
    canvas->hide_search_line();
    if (!canvas->isAncestorOf(focusWidget())) canvas_registry_.show_hidden_canvas(canvas);
  }
  if (event->key() == Qt::Key_F && event->modifiers() == Qt::ControlModifier)
    canvas->search_bar().open_singal_scene_text_search();
}

void MainWindow::dragEnterEvent(QDragEnterEvent* event) {
  const QString path = first_file(*event->mimeData());
  if (path.endsWith(".py") || path.endsWith(".txt"))
    event->acceptProposedAction();
  else
    event->ignore();
}

void MainWindow::dropEvent(QDropEvent* event) {
  project_files_.open_file(first_file(*event->mimeData()));
}

void MainWindow::closeEvent(QCloseEvent* event) {
  if (!may_close()) return event->ignore();
  for (QWidget* window : QApplication::topLevelWidgets()) window->hide();
  shutdown_.close_self();
  event->accept();
  emit closed();
}

void MainWindow::close_unasked() {
  QList<CanvasWidget*> canvases = canvas_registry_.canvas_widgets();
  if (ai_area_.dock.has_unsaved_file()) canvases += ai_area_.dock.scene().canvas_widget();
  save_or_put_aside(canvases, canvas_services_.state.up_res_path);
  closes_anyway_ = true;
  close();
}

bool MainWindow::may_close() {
  if (closes_anyway_) return true;
  const auto leave = [this] {
    ai_area_.dock.leave_file([this] {
      closes_anyway_ = true;
      close();
    });
  };
  const Result<> saved = canvas_registry_.save_before_closing();
  if (saved && !ai_area_.dock.has_unsaved_file()) return true;
  if (saved) {
    leave();
    return false;
  }
  canvas_services_.ask(
      {saved.error().english + "\nClose all the same? What is not saved will be lost.",
       saved.error().chinese + "\n仍要关闭吗？未保存的内容将会丢失。"},
      ui_text("Close", "关闭"), ui_text("Cancel", "取消"), [leave](bool closes) {
        if (closes) leave();
      });
  return false;
}
