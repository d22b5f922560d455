#include <QApplication>
#include <QDirIterator>
#include <QTemporaryDir>

#include "bench.h"
#include "canvas/canvas_view.h"
#include "canvas/folders/folder_scene.h"
#include "paint_watch.h"
#include "quiet_host.h"
#include "shell/look/theme.h"

namespace {

// Two with the same files, because reading a folder again changes nothing.
const QString& folder_path(int index) {
  static const QTemporaryDir folder;
  static const auto make_files = [](const QString& path) {
    QDir().mkpath(path);
    for (int number = 0; number < 10'000; ++number)
      if (!QFile(path + QString("/module_%1.py").arg(number)).open(QIODevice::WriteOnly))
        std::abort();
    return path;
  };
  static const QString paths[] = {make_files(folder.filePath("a")),
                                  make_files(folder.filePath("b"))};
  return paths[index];
}

FolderScene& folder_canvas() {
  apply_theme(*qApp);
  static QuietHost host;
  auto* view = new CanvasView(host);
  view->resize(300, 800);
  view->show();
  return *new FolderScene(host, view);
}

void show_folder() {
  static FolderScene& scene = folder_canvas();
  static int index = 0;
  const QString& path = folder_path(index = 1 - index);
  PaintWatch watch(scene.views().first()->viewport());
  scene.read_in_folder(path);
  do watch.wait();
  while (scene.list0().isEmpty() || scene.list0()[0]->folder_path != path);
}

void list_folder() {
  QDirIterator files(folder_path(0));
  while (files.hasNext()) use(files.next());
}

const AddBenchmark reading({.name = "folder/10,000 files",
                            .work = show_folder,
                            .reference_name = "QDirIterator",
                            .reference = list_folder,
                            .at_most = 5});

}  // namespace
