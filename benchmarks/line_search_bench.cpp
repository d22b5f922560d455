#include <QApplication>
#include <QLineEdit>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "paint_watch.h"
#include "python_source.h"
#include "shell/canvas_registry.h"
#include "shell/canvas_search_window.h"
#include "shell/canvas_services.h"
#include "shell/canvas_sub_window.h"
#include "shell/file_tab_bar.h"
#include "shell/messenger.h"
#include "shell/search_result_list.h"
#include "shell/search_session.h"

namespace {

// As much of the main window as searches, with 100 files of 2,000 lines that were open once.
struct SearchedProject {
  SearchedProject() {
    area.resize(1200, 800);
    area.show();
    const QStringList lines = python_source(200'000).split('\n');
    for (int file = 0; file < 100; ++file) {
      CanvasWidget* canvas = registry.create_new_canvas(true);
      canvas->canvas_scene()->create_canvas_scene_content_from_py(
          lines.sliced(file * 2000, 2000).join('\n'), false);
      canvas->widget_file_path = QString("/project/%1.py").arg(file);
      canvas->setWindowTitle(QString("%1.py").arg(file));
      registry.show_hidden_canvas(canvas);
      registry.hide_canvas(*canvas);
    }
    session.open_search_window("/project");
    for (QWidget* each : QApplication::topLevelWidgets())
      if (auto* found = qobject_cast<CanvasSearchWindow*>(each)) window = found;
  }

  QWidget main_window;
  UserSettings settings;
  Messenger messenger{main_window, settings};
  CanvasServices services{main_window, messenger};
  CanvasMdiArea area{{}};
  FileTabBar tabs;
  CanvasRegistry registry{services, area, tabs};
  SearchSession session{services, registry};
  CanvasSearchWindow* window = nullptr;
};

// Until the rows are painted.
void search(const QString& text) {
  static const auto* project =
      new SearchedProject;  // never deleted: the application is gone before
  project->window->search_line->setText(text);
  PaintWatch watch(project->window->result_list_widget->viewport());
  emit project->window->search_wanted();
  watch.wait();
}

// A search runs while somebody types.
const AddBenchmark few({.name = "search/200,000 lines for a rare word",
                        .work = [] { search("occurrences_of"); },
                        .at_most_ms = 100});
const AddBenchmark many({.name = "search/200,000 lines for \"e\"",
                         .work = [] { search("e"); },
                         .at_most_ms = 100});
const AddBenchmark three({.name = "search/200,000 lines for three words",
                          .work = [] { search("self re if"); },
                          .at_most_ms = 100});

}  // namespace
