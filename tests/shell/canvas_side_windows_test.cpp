#include "shell/canvas_side_windows.h"

#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/windows/canvas_data_window.h"
#include "canvas/windows/canvas_image_window.h"
#include "canvas/windows/canvas_program_window.h"
#include "shell/canvas_registry.h"
#include "shell/canvas_services.h"
#include "shell/canvas_sub_window.h"
#include "shell/file_tab_bar.h"
#include "shell/messenger.h"
#include "shell/press_watcher.h"
#include "test_registry.h"

class CanvasSideWindowsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_press_on_a_canvas_closes_the_windows_beside_it() {
    QWidget window;
    const UserSettings settings;
    Messenger messenger(window, settings);
    CanvasServices services(window, messenger);
    CanvasMdiArea area({}, &window);
    FileTabBar tabs;
    CanvasRegistry registry(services, area, tabs);
    CanvasSideWindows side_windows(registry);
    connect(new PressWatcher(&window), &PressWatcher::pressed, this,
            [&] { side_windows.close_image_program_json_window(); });
    window.show();
    side_windows.show_program();  // there is none

    const QTemporaryDir folder;
    services.state.folder_path = folder.path();
    CanvasWidget* canvas = registry.create_new_canvas(false, true);
    canvas->widget_file_path = folder.filePath("a.py");
    side_windows.show_program();
    side_windows.show_image_source_window();
    side_windows.show_json_window();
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
