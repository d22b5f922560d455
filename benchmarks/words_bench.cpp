#include <QTemporaryDir>

#include "base/files.h"
#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/search/scene_words.h"
#include "paint_watch.h"
#include "python_source.h"
#include "quiet_host.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/files/project_files.h"
#include "voice/words/word_counts.h"

namespace {

// As much of the main window as opens files.
struct FileWindow {
  FileWindow() {
    host.state.up_res_path = folder.path();
    if (!write_file(path, python_source(10'000).toUtf8())) std::abort();
    area.resize(1200, 800);
    area.show();
  }

  // Until the canvas is painted and its words are there.
  void open(bool counts_words) {
    ProjectFiles files(host, messenger, registry);
    if (counts_words)
      QObject::connect(&files, &ProjectFiles::file_read, &words,
                       &ProjectWords::count_words_in_file);
    const CanvasScene* scene = nullptr;
    files.open_py_file(path, [&scene](CanvasWidget* canvas) {
      PaintWatch(canvas->canvas_view()->viewport()).wait();
      scene = canvas->canvas_scene();
    });
    while (!scene || scene->words().project_words_counter.isEmpty() == counts_words)
      QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
    registry.close_sub_window(0);
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  }

  const QTemporaryDir folder;
  const QString path = folder.filePath("code.py");
  CanvasMdiArea area{{}};
  FileTabBar tabs;
  QuietHost host;
  Messenger messenger{area, host.state};
  CanvasRegistry registry{host, area, tabs};
  ProjectWords words;
};

void open_file(bool counts_words) {
  static auto* window = new FileWindow;  // never deleted: the application is gone before
  window->open(counts_words);
}

const AddBenchmark opening({.name = "words/open a file",
                            .work = [] { open_file(true); },
                            .reference_name = "without counting",
                            .reference = [] { open_file(false); },
                            .at_most = 1.3});

}  // namespace
