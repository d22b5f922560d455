#include <QDropEvent>
#include <QMainWindow>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QMimeData>
#include <QProcess>
#include <QTabBar>
#include <QTemporaryDir>
#include <QUrl>

#include "app/application.h"
#include "base/files.h"
#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "paint_watch.h"
#include "python_source.h"
#include "shell/canvas_services.h"
#include "shell/file_tab_bar.h"
#include "shell/main_window.h"
#include "shell/messenger.h"
#include "shell/theme.h"

namespace {

const char* awaited_class = nullptr;

class EndAfterPaint : public QObject {
  bool eventFilter(QObject* receiver, QEvent* event) override {
    if (event->type() == QEvent::Paint &&
        qstrcmp(receiver->metaObject()->className(), awaited_class) == 0)
      QMetaObject::invokeMethod(this, [] { std::_Exit(0); }, Qt::QueuedConnection);
    return false;
  }
};

// A copy of this program starts, because settings are kept beside the program.
void start_until_painted(const char* class_name) {
  static const QTemporaryDir folder;
  const QString program = folder.filePath("dromble");
  static const bool is_ready =
      QFile::copy(QCoreApplication::applicationFilePath(), program) &&
      write_file(folder.filePath("code.py"), python_source(1000).toUtf8()).has_value();
  QProcess process;
  process.start(program, {class_name, folder.path()});
  if (!is_ready || !process.waitForFinished() || process.exitCode() != 0) std::abort();
}

const AddBenchmark start({.name = "shell/start",
                          .work = [] { start_until_painted("MainWindow"); },
                          .reference_name = "empty window",
                          .reference = [] { start_until_painted("QMainWindow"); },
                          .at_most = 2});
const AddBenchmark start_with_file({.name = "shell/start with a file",
                                    .work = [] { start_until_painted("CanvasWidget"); },
                                    .reference_name = "empty window",
                                    .reference = [] { start_until_painted("QMainWindow"); }});

constexpr int canvas_count = 5;
constexpr QSize window_size(1200, 800);

template <typename Condition>
void wait_until(Condition condition) {
  while (!condition()) QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
}

// The program's window with some files, opened as a user drops them.
QTabBar& tabs_of_window() {
  static const QTemporaryDir folder;
  auto* window = new MainWindow(folder.path());
  window->resize(window_size);
  window->show();
  auto* tabs = window->findChild<FileTabBar*>();
  while (tabs->count() < canvas_count) {
    const int count = tabs->count();
    const QString path = folder.filePath(QString("%1.py").arg(count));
    if (!write_file(path, python_source(1000).toUtf8())) std::abort();
    QMimeData data;
    data.setUrls({QUrl::fromLocalFile(path)});
    QDragEnterEvent enter({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QDropEvent drop({}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(window, &enter);
    QCoreApplication::sendEvent(window, &drop);
    wait_until([=] { return tabs->count() > count; });
  }
  return *tabs;
}

// The same canvases with nothing around them.
QMdiArea& bare_area() {
  auto* area = new QMdiArea;
  area->resize(window_size);
  area->show();
  static const UserSettings settings;
  static Messenger messenger(*area, settings);
  static CanvasServices services(*area, messenger);
  for (int count = 0; count < canvas_count; ++count) {
    auto* canvas = new CanvasWidget(services);
    canvas->canvas_scene()->create_canvas_scene_content_from_py(python_source(1000));
    canvas->canvas_scene()->draw_whole_grid = true;
    area->addSubWindow(canvas)->showMaximized();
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

const AddBenchmark switching(
    {.name = "shell/switch tabs",
     .work =
         [] {
           static QTabBar& tabs = tabs_of_window();
           static QMdiArea& area = *tabs.window()->findChild<QMdiArea*>();
           switch_canvases(area, [&](int index) { tabs.setCurrentIndex(index); });
         },
     .reference_name = "QMdiArea",
     .reference =
         [] {
           static QMdiArea& area = bare_area();
           switch_canvases(
               area, [&](int index) { area.setActiveSubWindow(area.subWindowList()[index]); });
         },
     .at_most = 1.5});

}  // namespace

int run_until_painted(int argc, char** argv) {
  awaited_class = argv[0];
  qputenv("HOME", argv[1]);
  qAddPreRoutine([] { qApp->installEventFilter(new EndAfterPaint); });
  if (qstrcmp(awaited_class, "QMainWindow") != 0) return run_application(argc, argv);
  QApplication application(argc, argv);
  apply_theme(application);
  QMainWindow window;
  window.resize(800, 410);
  window.show();
  return application.exec();
}
