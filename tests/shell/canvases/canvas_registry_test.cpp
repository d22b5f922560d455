#include "shell/canvases/canvas_registry.h"

#include <QSemaphore>

#include "base/files.h"
#include "base/folder_files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_saving.h"
#include "hanging_file.h"
#include "shell/canvases/canvas_state_files.h"
#include "shell/canvases/canvas_sub_window.h"
#include "shell/canvases/file_tab_bar.h"
#include "shell/test_host.h"
#include "test_registry.h"

namespace {

struct TestRegistry {
  TestRegistry() {
    area.resize(800, 600);
    area.show();
  }
  // Without a file.
  CanvasWidget* add(const QString& title, const QString& text = {}) {
    CanvasWidget* canvas = registry.create_new_canvas(true);
    canvas->setWindowTitle(title);
    canvas->canvas_scene()->create_canvas_scene_content_from_py(text, false);
    return canvas;
  }
  // Each with a tab, the last one in front.
  QList<CanvasWidget*> show(const QStringList& titles) {
    QList<CanvasWidget*> canvases;
    for (const QString& title : titles)
      registry.show_hidden_canvas(canvases.emplace_back(add(title)));
    return canvases;
  }
  CanvasScene* shown() const { return registry.get_non_folder_the_last_paint_scene(); }

  QWidget window;
  TestHost host{window};
  CanvasMdiArea area{"empty"};
  FileTabBar tabs;
  CanvasRegistry registry{host, area, tabs};
};

}  // namespace

class CanvasRegistryTest : public QObject {
  Q_OBJECT
 private slots:
  void hidden_canvases_are_complete_when_shown() {
    TestRegistry test;
    CanvasWidget* canvas = test.add("a.py");
    QVERIFY(test.registry.is_hidden(*canvas) && !test.registry.get_active_canvas_widget());
    QVERIFY(!canvas->canvas_scene()->jiegou);
    for (int time = 0; time < 2; ++time) test.registry.show_hidden_canvas(canvas);
    QCOMPARE(test.tabs.count(), 1);
    QCOMPARE(test.registry.get_active_canvas_widget(), canvas);
    QVERIFY(canvas->canvas_scene()->jiegou && canvas->canvas_scene()->draw_whole_grid);
    QVERIFY(canvas->isVisible() && canvas->sub_window->isMaximized());
    QCOMPARE(test.registry.create_new_canvas()->windowTitle(), "Canvas 2");
  }

  void all_canvases_are_written_hidden_ones_too() {
    TestRegistry test;
    const QTemporaryDir folder;
    for (const QString name : {"a.py", "b.py"}) {
      CanvasWidget* canvas = test.add(name, name);
      canvas->canvas_scene()->saving().take_file(folder.filePath(name), name);
      if (name == "a.py") test.registry.show_hidden_canvas(canvas);
    }
    test.registry.save_all_py_files();
    QCOMPARE(test.tabs.count(), 2);
    for (const QString name : {"a.py", "b.py"})
      QCOMPARE(*read_file(folder.filePath(name)), name.toUtf8());
  }

  void the_current_canvas_is_always_one_on_display() {
    TestRegistry test;
    const QList<CanvasWidget*> canvases = test.show({"a.py", "b.py", "a.py"});
    QCOMPARE(test.tabs.tabText(2), "a.py (1)");
    QCOMPARE(canvases[2]->sub_window->windowTitle(), "a.py (1)");
    test.tabs.setCurrentIndex(0);
    QCOMPARE(test.shown(), canvases[0]->canvas_scene());
    test.registry.hide_canvas(*canvases[0]);
    QCOMPARE(test.registry.get_active_canvas_widget(), canvases[1]);
    test.registry.close_sub_window(0);  // b.py
    QCOMPARE(test.registry.get_active_canvas_widget(), canvases[2]);
    QCOMPARE(test.shown(), canvases[2]->canvas_scene());
    QCOMPARE(test.registry.canvas_widgets(), QList({canvases[0], canvases[2]}));
    const QPointer<QWidget> closed = canvases[1]->sub_window;
    QTRY_VERIFY(!closed);

    test.registry.hide_sub_window(0);
    QVERIFY(!test.registry.get_active_canvas_widget() && !test.shown());
    test.registry.show_hidden_canvas(canvases[0]);
    QCOMPARE(test.registry.get_active_canvas_widget(), canvases[0]);
  }

  void who_comes_back_finds_the_canvas_that_he_has_left() {
    TestRegistry test;
    const CanvasWidget* left = test.show({"a.py"})[0];
    CanvasWidget* behind = test.add("behind.py");
    test.registry.show_tab(*behind);
    for (const QEvent::Type type : {QEvent::ApplicationDeactivate, QEvent::ApplicationActivate}) {
      QEvent event(type);
      QCoreApplication::sendEvent(qApp, &event);
    }
    QCOMPARE(test.registry.get_active_canvas_widget(), left);
    QVERIFY(left->isVisible() && !behind->isVisible());
    test.tabs.setCurrentIndex(1);
    QVERIFY(behind->isVisible() && behind->sub_window->isMaximized());
  }

  void canvases_go_side_by_side_and_keep_their_places() {
    TestRegistry test;
    const QList<CanvasWidget*> canvases = test.show({"a.py", "b.py"});
    QWidget* first = canvases[0]->sub_window;
    QWidget* second = canvases[1]->sub_window;
    second->showNormal();
    QTRY_VERIFY(!first->geometry().intersects(second->geometry()));
    QCOMPARE(test.registry.get_active_canvas_widget(), canvases[1]);

    // The canvas that the user clicks is the current one.
    QTest::mouseClick(canvases[0]->focusWidget(), Qt::LeftButton);
    QTRY_COMPARE(test.registry.get_active_canvas_widget(), canvases[0]);
    first->showMinimized();
    QTest::mouseClick(&test.tabs, Qt::LeftButton, {}, test.tabs.tabRect(0).center());
    QVERIFY(!first->isMinimized());
    const QRect place(50, 60, 300, 200);
    first->setGeometry(place);
    first->showMaximized();
    first->showNormal();
    QTest::qWait(0);
    QCOMPARE(first->geometry(), place);
  }

  void any_number_of_canvases_share_the_area() {
    for (int count = 2; count <= 6; ++count) {
      TestRegistry test;
      test.area.resize(1200, 800);
      const QList<CanvasWidget*> canvases = test.show(QStringList(count, "a.py"));
      const auto share = [&] {
        QList<QWidget*> windows;
        for (const CanvasWidget* canvas : canvases)
          if (canvas->isVisible()) windows += canvas->sub_window;
        int covered = 0;
        for (const QWidget* window : windows) {
          covered += window->width() * window->height();
          for (const QWidget* other : windows)
            if (other != window && other->geometry().intersects(window->geometry())) return -1;
          if (!test.area.viewport()->rect().contains(window->geometry())) return -2;
        }
        return 100 * covered / (test.area.viewport()->width() * test.area.viewport()->height());
      };
      canvases.last()->sub_window->showNormal();
      QTRY_VERIFY2(share() > 95, qPrintable(QString::number(count)));
      test.registry.show_hidden_canvas(canvases[0]);  // as a click in the folder panel
      QVERIFY(share() > 95);
      while (test.tabs.count() > 1) {
        test.tabs.count() % 2 ? test.registry.hide_sub_window(0)
                              : test.registry.close_sub_window(0);
        QTRY_VERIFY2(share() > 95, qPrintable(QString::number(count)));
      }
    }
  }

  void all_canvases_fill_the_area_or_none_does() {
    TestRegistry test;
    const QList<CanvasWidget*> canvases = test.show({"a.py", "b.py"});
    QWidget* first = canvases[0]->sub_window;
    QWidget* second = canvases[1]->sub_window;
    for (int time = 0; time < 2; ++time) {
      second->showNormal();
      QTRY_VERIFY(!first->geometry().intersects(second->geometry()));
      QCOMPARE(test.registry.get_active_canvas_widget(), canvases[1]);
      QVERIFY(second->isAncestorOf(test.area.focusWidget()));
      second->showMaximized();
      test.tabs.setCurrentIndex(0);
      QVERIFY(first->isMaximized());
      test.tabs.setCurrentIndex(1);
    }
    test.registry.hide_sub_window(1);
    QVERIFY(first->isMaximized());
  }

  void those_behind_a_minimised_canvas_share_the_area() {
    TestRegistry test;
    test.show({"a.py", "b.py", "c.py"});
    const QList<QMdiSubWindow*> windows = test.area.subWindowList();
    windows[2]->showMinimized();
    QTRY_COMPARE(windows[0]->width() + windows[1]->width(), test.area.width());
    windows[2]->showNormal();
    QTRY_VERIFY(!windows[2]->geometry().intersects(windows[0]->geometry()) &&
                !windows[2]->geometry().intersects(windows[1]->geometry()));
  }

  void a_closed_file_keeps_its_columns_when_it_moves() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.py");
    QVERIFY(write_file(path, "a = 1\n"));
    TestRegistry test;
    test.host.state.up_res_path = folder.path();
    QStringList lines{path, "\tcolumns\t2"};
    check_json_file_existed(folder.path(), path);
    QVERIFY(write_file(json_file_path(folder.path(), path), lines.join('\n').toUtf8()));
    bool is_done = false;
    test.registry.move_files(
        path, [&] { return rename_path(path, "b.py"); }, [&](const auto&) { is_done = true; });
    QTRY_VERIFY(is_done);
    lines[0] = folder.filePath("b.py");
    QCOMPARE(check_json_file_existed(folder.path(), lines[0]), lines);
  }

  void typing_goes_on_while_a_slow_disk_moves_the_file() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.py");
    QVERIFY(write_file(path, "a = 1\n"));
    TestRegistry test;
    CanvasWidget* canvas = test.add("a.py", "a = 1\n");
    CanvasScene& scene = *canvas->canvas_scene();
    scene.saving().take_file(path, "a = 1\n");
    test.registry.show_hidden_canvas(canvas);
    test.area.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&test.area));

    QSemaphore is_moving, may_move;
    bool is_done = false;
    const auto move = [&] {
      is_moving.release();
      may_move.acquire();
      return rename_path(path, "b.py");
    };
    test.registry.move_files(path, move, [&](const auto&) { is_done = true; });
    is_moving.acquire();  // or the writer could come first
    std::optional<Result<QString>> second;
    auto hanging = std::make_unique<HangingFile>(path);
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(1), -1});
    QTest::keyClicks(canvas->canvas_view(), "2");
    scene.saving().save();
    QElapsedTimer time;
    time.start();
    test.registry.move_files(
        path, [&] { return rename_path(path, "c.py"); },
        [&](const Result<QString>& new_path) { second = new_path; });
    may_move.release();
    QTRY_VERIFY(is_done);
    QVERIFY(time.elapsed() < 4000);
    QTest::keyClicks(canvas->canvas_view(), "3");
    QCOMPARE(scene.document().text(), "a = 123\n");
    hanging.reset();
    QTRY_VERIFY(second);
    QVERIFY(!*second);  // the file has gone
    QVERIFY(scene.saving().save_before_closing());
    QCOMPARE(*read_file(folder.filePath("b.py")), "a = 123\n");
    QVERIFY(!QFileInfo::exists(path));
  }

  void typing_goes_on_in_the_line_worked_on_last() {
    TestRegistry test;
    test.area.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&test.area));
    const std::pair<const char*, const char*> cases[] = {
        {"", "x\n"}, {"a = 1\n", "xa = 1\n"}, {"def f():\n    pass\n", "xdef f():\n    pass\n"}};
    for (const auto& [text, typed] : cases) {
      CanvasWidget* canvas = test.add("a.py", text);
      test.registry.show_hidden_canvas(canvas);
      QCOMPARE(canvas->undo_stack.count(), 0);
      QCOMPARE(canvas->canvas_scene()->document().text(), text);
      QTest::keyClicks(test.area.focusWidget(), "x");
      QCOMPARE(canvas->canvas_scene()->document().text(), typed);
    }

    CanvasWidget* canvas = test.add("b.py", "a = 1\nb = 2\n");
    CanvasScene& scene = *canvas->canvas_scene();
    test.registry.show_hidden_canvas(canvas);
    scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(2), -1});
    for (const bool is_left : {false, true}) {
      if (is_left) scene.edit().leave();
      test.tabs.setCurrentIndex(0);
      test.tabs.setCurrentIndex(3);
      QTest::keyClicks(test.area.focusWidget(), "3");
    }
    QCOMPARE(scene.document().text(), "a = 1\nb = 233\n");
  }

  void a_canvas_with_unsaved_text_stays_when_its_window_is_closed() {
    TestRegistry test;
    CanvasWidget* canvas = test.add("a.py", "a = 1\n");
    test.registry.show_hidden_canvas(canvas);
    QVERIFY(!canvas->sub_window->close());
    QCOMPARE(test.registry.get_active_canvas_widget(), canvas);
  }
};

const AddTest<CanvasRegistryTest> add("canvas_registry_test");
#include "canvas_registry_test.moc"
