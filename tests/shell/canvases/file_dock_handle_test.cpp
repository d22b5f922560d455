#include "shell/canvases/file_dock_handle.h"

#include <QMainWindow>

#include "test_registry.h"

class FileDockHandleTest : public QObject {
  Q_OBJECT
 private slots:
  void is_hovered_in_a_maximised_window_only() {
    QMainWindow window;
    auto* handle = new FileDockHandle("code");
    window.setCentralWidget(handle);
    const QSignalSpy touched(handle, &FileDockHandle::touched);
    const auto hover = [handle] {
      QEnterEvent event({}, {}, {});
      QApplication::sendEvent(handle, &event);
    };
    window.show();
    hover();
    QTest::mouseClick(handle, Qt::RightButton);
    QCOMPARE(touched.size(), 0);
    QTest::mouseClick(handle, Qt::LeftButton);
    QCOMPARE(touched.size(), 1);
    window.showMaximized();
    hover();
    QCOMPARE(touched.size(), 2);
  }
};

const AddTest<FileDockHandleTest> add("file_dock_handle_test");
#include "file_dock_handle_test.moc"
