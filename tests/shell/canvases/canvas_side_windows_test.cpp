#include "shell/canvases/canvas_side_windows.h"

#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/windows/canvas_data_window.h"
#include "canvas/windows/canvas_image_window.h"
#include "canvas/windows/canvas_program_window.h"
#include "shell/canvases/canvas_registry.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_dock_handle.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/test_host.h"
#include "test_registry.h"

class CanvasSideWindowsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_press_on_a_canvas_closes_the_windows_beside_it() {
    QWidget window;
    TestHost host(window);
    CanvasMdiArea area({}, &window);
    FileTabBar tabs;
    CanvasRegistry registry(host, area, tabs);
    CanvasSideWindows side_windows(registry, area);
    window.setLayout(side_windows.make_handles(Language::English));
    window.show();
    side_windows.show_program();  // there is none

    const QTemporaryDir folder;
    host.state.folder_path = folder.path();
    CanvasWidget* canvas = registry.create_new_canvas(false, true);
    canvas->widget_file_path = folder.filePath("a.py");
    for (FileDockHandle* handle : window.findChildren<FileDockHandle*>())
      QTest::mouseClick(handle, Qt::LeftButton);
    QMainWindow* const opened[] = {canvas->program_window(), canvas->image_window(),
                                   canvas->json_window()};
    const QRect screen = window.screen()->availableGeometry();
    for (const QMainWindow* each : opened) {
      QVERIFY(each->isVisible());
      QVERIFY(screen.contains(each->frameGeometry()));
    }
    QTest::mouseClick(opened[0]->centralWidget(), Qt::LeftButton);
    QVERIFY(opened[1]->isVisible());
    QTest::mouseClick(canvas->canvas_view()->viewport(), Qt::LeftButton);
    for (const QMainWindow* each : opened) QVERIFY(!each->isVisible());
  }
};

const AddTest<CanvasSideWindowsTest> add("canvas_side_windows_test");
#include "canvas_side_windows_test.moc"
