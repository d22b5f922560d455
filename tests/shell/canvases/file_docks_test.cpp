#include "shell/canvases/file_docks.h"

#include <QMainWindow>
#include <QMenuBar>
#include <QMouseEvent>

#include "test_registry.h"

namespace {

void enter(QWidget& widget) {
  QEnterEvent event({}, {}, {});
  QApplication::sendEvent(&widget, &event);
}

void leave(QWidget& widget) {
  QEvent event(QEvent::Leave);
  QApplication::sendEvent(&widget, &event);
}

}  // namespace

class FileDocksTest : public QObject {
  Q_OBJECT
 private slots:
  void a_handle_is_hovered_in_a_maximised_window_only() {
    QMainWindow window;
    auto* handle = new FileDockHandle("code");
    window.setCentralWidget(handle);
    const QSignalSpy touched(handle, &FileDockHandle::touched);
    window.show();
    enter(*handle);
    QTest::mouseClick(handle, Qt::RightButton);
    QCOMPARE(touched.size(), 0);
    QTest::mouseClick(handle, Qt::LeftButton);
    QCOMPARE(touched.size(), 1);
    window.showMaximized();
    enter(*handle);
    QCOMPARE(touched.size(), 2);
  }

  void a_dock_goes_when_the_pointer_has_left_it() {
    using Dock = AutoHideFileDock;
    const struct {
      const char* name;
      bool maximised;
      bool always_show;
      std::function<void(Dock&)> steps;
      bool hides;
    } cases[] = {
        {"left", false, false, [](Dock& dock) { leave(dock); }, true},
        {"entered again", true, false, [](Dock& dock) { leave(dock), enter(dock); }, false},
        {"entered in a small window", false, false, [](Dock& dock) { leave(dock), enter(dock); },
         true},
        {"called again", true, false, [](Dock& dock) { leave(dock), dock.show(); }, false},
        {"told to stay", true, false, [](Dock& dock) { dock.toggleAutoHide(), leave(dock); },
         false},
        {"an ordinary dock", true, true, [](Dock& dock) { leave(dock); }, false},
    };
    QMainWindow windows[2];
    windows[true].showMaximized();
    std::vector<std::unique_ptr<Dock>> docks;
    const auto add = [&](bool maximised, bool always_show) -> Dock& {
      QMainWindow& window = windows[maximised];
      docks.push_back(std::make_unique<Dock>(window, window, always_show));
      docks.back()->show();
      return *docks.back();
    };
    for (const auto& each : cases) each.steps(add(each.maximised, each.always_show));
    Dock& last = add(false, false);
    leave(last);
    QTRY_VERIFY(!last.isVisible());  // and with it all that are to go
    for (size_t i = 0; i < std::size(cases); ++i)
      QVERIFY2(docks[i]->isHidden() == cases[i].hides, cases[i].name);
  }

  void a_dock_floats_below_the_menus() {
    QMainWindow window;
    window.menuBar()->addMenu("File");
    auto* area = new QWidget;
    window.setCentralWidget(area);
    window.setGeometry(70, 50, 400, 300);
    window.show();
    AutoHideFileDock dock(window, *area, false);
    const QPoint place = area->mapToGlobal(QPoint(0, 0));
    QCOMPARE(dock.pos(), place);
    QCOMPARE(dock.height(), area->height() - 20);
    dock.move(5, 5);
    dock.positionDockWidgetBelowMenuBar(false);
    QCOMPARE(dock.pos(), QPoint(5, 5));
    dock.positionDockWidgetBelowMenuBar();
    QCOMPARE(dock.pos(), place);
  }
};

const AddTest<FileDocksTest> add("file_docks_test");
#include "file_docks_test.moc"
