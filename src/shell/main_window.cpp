#include "shell/main_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDir>
#include <QLibraryInfo>
#include <QMimeData>
#include <QSessionManager>
#include <QSplitter>
#include <QVBoxLayout>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "shell/canvas_sub_window.h"
#include "shell/file_docks.h"
#include "shell/file_tab_bar.h"
#include "shell/main_menu_bar.h"
#include "shell/press_watcher.h"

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
      Splitter_(new QSplitter) {
  CanvasHostState& state = canvas_services_.state;
  state.up_res_path = up_res_path;
  state.pics_path = up_res_path + "/Plenwick_pics";
  state.folder_path = input_directory_path.isEmpty() ? QDir::homePath() + "/Desktop/zodi_ruzivov"
                                                     : QDir(input_directory_path).absolutePath();
  set_up();
  if (!input_directory_path.isEmpty()) project_files_.open_first_file(state.folder_path);
}

MainWindow::~MainWindow() {
  hide();
  mdi_area_->disconnect(&canvas_registry_);
  tab_bar_->disconnect(&canvas_registry_);
  delete takeCentralWidget();  // canvases need what they talk to
}

void MainWindow::set_up() {
  setWindowTitle("AI Assistant");
  setMenuBar(menu_bar_);
  setAcceptDrops(true);
  translate_toolkit();
  set_signal();
  set_layout();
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

void MainWindow::translate_toolkit() {
  QCoreApplication::removeTranslator(&translator_);
  const QString folder = QLibraryInfo::path(QLibraryInfo::TranslationsPath);
  if (canvas_services_.state.language == Language::Chinese &&
      translator_.load("qtbase_zh_CN", folder))
    QCoreApplication::installTranslator(&translator_);
}

void MainWindow::set_layout() {
  auto* tab_row = new QWidget;
  auto* row = new QHBoxLayout(tab_row);
  row->setContentsMargins(0, 0, 0, 0);
  row->addStretch();
  row->addWidget(tab_bar_);
  auto* column = new QVBoxLayout(mdi_tab_widget_);
  column->setSpacing(0);
  column->setContentsMargins(0, 0, 0, 0);
  column->addWidget(mdi_area_);
  column->addWidget(tab_row);
  Splitter_->setHandleWidth(0);
  Splitter_->addWidget(mdi_tab_widget_);
  auto* centre = new QWidget;
  auto* panes = new QHBoxLayout(centre);
  panes->setSpacing(0);
  panes->setContentsMargins(0, 0, 0, 0);
  panes->addLayout(make_handles());  // in a dock area each would bring a thick separator
  panes->addWidget(Splitter_);
  setCentralWidget(centre);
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
