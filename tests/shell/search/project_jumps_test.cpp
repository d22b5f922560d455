#include "shell/search/project_jumps.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/search/scene_navigation.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/test_host.h"
#include "test_registry.h"

namespace {

// Two canvases, the second one hidden.
struct TestProject {
  TestProject() {
    area.resize(800, 600);
    area.show();
    const QString class_text = "class Tide:\n    def tide(self):\n        pass\n";
    first = add("a.py", class_text + "def tide(x): return x\n");
    registry.show_hidden_canvas(first);
    second = add("b.py", QString("x = 1\n").repeated(500) + "def tide():\n    pass\n");
  }
  CanvasWidget* add(const QString& title, const QString& text) {
    CanvasWidget* canvas = registry.create_new_canvas(true);
    canvas->setWindowTitle(title);
    canvas->canvas_scene()->create_canvas_scene_content_from_py(text, false);
    return canvas;
  }
  QStringList find(const QString& name) const {
    QStringList found;
    for (const auto& [line, title] : search_all_canvas_scenes_for_func_created(registry, name))
      found += title + ':' + QString::number(line->codelineno_with_comment());
    return found;
  }

  QWidget window;
  TestHost host{window};
  CanvasMdiArea area{{}};
  FileTabBar tabs;
  CanvasRegistry registry{host, area, tabs};
  CanvasWidget* first;
  CanvasWidget* second;
};

}  // namespace

class ProjectJumpsTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_functions_and_classes_by_name() {
    const TestProject project;
    QCOMPARE(project.find("Tide"), QStringList{"a.py:1"});
    QCOMPARE(project.find("tide"), QStringList({"a.py:2", "b.py:501"}));
    QCOMPARE(project.find("x"), QStringList());
  }

  void shows_a_line_on_its_canvas() {
    TestProject project;
    CanvasScene& scene = *project.second->canvas_scene();
    const LinePtr line =
        search_all_canvas_scenes_for_func_created(project.registry, "tide").last().name_line;
    jump_and_show_line(project.registry, line);
    QCOMPARE(project.registry.get_active_canvas_widget(), project.second);
    QVERIFY(project.second->canvas_view()->is_item_visible(*line));
    QCOMPARE(scene.navigation().matched_item_need_show, line);

    const LinePtr gone =
        project.first->canvas_scene()->document().get_item_line_by_lineno_in_pyfile(4);
    project.first->canvas_scene()->create_empty_canvas_scene_content();
    for (const LinePtr& nowhere : {gone, LinePtr()}) {
      jump_and_show_line(project.registry, nowhere);
      QCOMPARE(project.registry.get_active_canvas_widget(), project.second);
    }
  }
};

const AddTest<ProjectJumpsTest> add("project_jumps_test");
#include "project_jumps_test.moc"
