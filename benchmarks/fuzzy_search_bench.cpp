#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

#include "bench.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/editing/edit_state.h"
#include "paint_watch.h"
#include "python_source.h"
#include "quiet_host.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/search/canvas_search_window.h"
#include "shell/search/search_canvas_view.h"
#include "shell/search/search_result_list.h"
#include "shell/search/search_session.h"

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
  QuietHost host{&main_window};
  CanvasMdiArea area{{}};
  FileTabBar tabs;
  CanvasRegistry registry{host, area, tabs};
  SearchSession session{host, registry};
  CanvasSearchWindow* window = nullptr;
};

SearchedProject& project() {
  static auto* project = new SearchedProject;  // never deleted: the application is gone before
  return *project;
}

// Until the rows are painted.
void search(const QString& text) {
  CanvasSearchWindow& window = *project().window;
  {
    const QSignalBlocker not_once_more(window.search_line);  // when the typing pauses
    window.search_line->setText(text);
  }
  PaintWatch watch(window.result_list_widget->viewport());
  emit window.search_wanted();
  watch.wait();
}

// A letter and its removal, while the search window shows a place of this or of another file.
void type_letter(const QString& previewed_file) {
  static CanvasWidget& canvas = *project().registry.canvas_of_file("/project/0.py");
  CanvasScene& scene = *canvas.canvas_scene();
  CanvasScene& previewed = *project().registry.canvas_of_file(previewed_file)->canvas_scene();
  if (project().window->search_canvas_view->scene() != &previewed) {
    project().registry.show_hidden_canvas(&canvas);
    project().window->show();
    project().window->search_canvas_view->jump_to_item_line(
        previewed, previewed.document().get_item_line_by_lineno_in_pyfile(12));
    project().area.activateWindow();
    canvas.canvas_view()->setFocus();
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(12), 0});
  }
  PaintWatch watch(canvas.canvas_view()->viewport());
  for (const auto& [key, text] : {std::pair(Qt::Key_X, "x"), {Qt::Key_Backspace, ""}}) {
    QKeyEvent press(QEvent::KeyPress, key, {}, text);
    QCoreApplication::sendEvent(canvas.canvas_view(), &press);
    watch.wait();
  }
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
const AddBenchmark typing({.name = "search/key press beside a preview of the file",
                           .work = [] { type_letter("/project/0.py"); },
                           .reference_name = "of another file",
                           .reference = [] { type_letter("/project/1.py"); },
                           .at_most = 2});

}  // namespace
