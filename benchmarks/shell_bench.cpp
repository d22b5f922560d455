#include <QDropEvent>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMimeData>
#include <QProcess>
#include <QTemporaryDir>

#include "app/application.h"
#include "base/files.h"
#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "paint_watch.h"
#include "python_source.h"
#include "quiet_host.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/look/theme.h"
#include "shell/main_window.h"

namespace {

// Ends the process as soon as a widget of a class is painted.
class EndAfterPaint : public QObject {
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() == QEvent::Paint && receiver->metaObject()->className() == class_name_)
      QMetaObject::invokeMethod(
          this, [] { std::_Exit(0); }, Qt::QueuedConnection);
    return false;
  }
  const QByteArray class_name_ = qgetenv(awaited_widget);
};

// Starts a copy of this program, because the settings lie beside the program.
void start_until_painted(const char* class_name, const QStringList& arguments = {}) {
  static const QTemporaryDir folder;
  static const QString program = folder.filePath("program");
  static const bool is_ready =
      QFile::copy(QCoreApplication::applicationFilePath(), program) &&
      write_file(folder.filePath("code.py"), python_source(1000).toUtf8()).has_value();
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("HOME", folder.path());
  environment.insert(awaited_widget, class_name);
  QProcess process;
  process.setProcessEnvironment(environment);
  process.setWorkingDirectory(folder.path());
  process.start(program, arguments);
  if (!is_ready || !process.waitForFinished() || process.exitCode() != 0) std::abort();
}

void start_empty_window() { start_until_painted("QMainWindow"); }

const AddBenchmark start({.name = "shell/start",
                          .work = [] { start_until_painted("MainWindow"); },
                          .reference_name = "empty window",
                          .reference = start_empty_window,
                          .at_most = 2});
const AddBenchmark start_with_folder({.name = "shell/start with a folder",
                                      .work = [] { start_until_painted("ToolRequest", {"."}); },
                                      .reference_name = "empty window",
                                      .reference = start_empty_window});

constexpr int canvas_count = 5;
constexpr QSize window_size(1200, 800);

// The program's window with some files, opened as a user drops them.
FileTabBar& tabs_of_window() {
  static const QTemporaryDir folder;
  apply_theme(*qApp);
  auto* window = new MainWindow(folder.path());
  window->resize(window_size);
  window->show();
  auto* tabs = window->findChild<FileTabBar*>();
  for (int count = 0; count < canvas_count; ++count) {
    const QString path = folder.filePath(QString("%1.py").arg(count));
    if (!write_file(path, python_source(1000).toUtf8())) std::abort();
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(path)});
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(window, &enter);
    QCoreApplication::sendEvent(window, &drop);
    while (tabs->count() == count) QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
  }
  return *tabs;
}

// The same canvases, each with a text cursor, too, but with nothing around them.
QMdiArea& bare_area() {
  auto* area = new QMdiArea;
  area->resize(window_size);
  area->show();
  static QuietHost host;
  for (int count = 0; count < canvas_count; ++count) {
    auto* canvas = new CanvasWidget(host);
    canvas->canvas_scene()->create_canvas_scene_content_from_py(python_source(1000));
    canvas->canvas_scene()->draw_whole_grid = true;
    area->addSubWindow(canvas)->showMaximized();
    canvas->canvas_view()->setFocus();
    canvas->canvas_scene()->edit().enter(
        {canvas->canvas_scene()->document().get_item_line_by_lineno_in_pyfile(1), 0});
  }
  return *area;
}

// Once through all canvases, each until it is painted.
void switch_canvases(QMdiArea& area, const std::function<void(int)>& go_to) {
  area.activateWindow();
  const QList<QMdiSubWindow*> windows = area.subWindowList();
  for (int index = 0; index < canvas_count; ++index) {
    PaintWatch watch(windows[index]->findChild<CanvasView*>()->viewport());
    go_to(index);
    watch.wait();
  }
}

void switch_tabs() {
  static FileTabBar& tabs = tabs_of_window();
  static QMdiArea& area = *tabs.window()->findChild<QMdiArea*>();
  switch_canvases(area, [](int index) { tabs.setCurrentIndex(index); });
}

void switch_sub_windows() {
  static QMdiArea& area = bare_area();
  switch_canvases(area, [](int index) { area.setActiveSubWindow(area.subWindowList()[index]); });
}

const AddBenchmark switching({.name = "shell/switch five tabs",
                              .work = switch_tabs,
                              .reference_name = "QMdiArea",
                              .reference = switch_sub_windows,
                              .at_most = 1.5});

}  // namespace

int run_until_painted(int argc, char** argv) {
  qAddPreRoutine([] { qApp->installEventFilter(new EndAfterPaint); });
  if (qgetenv(awaited_widget) != "QMainWindow") return run_application(argc, argv);
  QApplication application(argc, argv);
  apply_theme(application);
  QMainWindow window;
  window.resize(800, 410);
  window.show();
  return application.exec();
}
