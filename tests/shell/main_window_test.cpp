#include "shell/main_window.h"

#include <QMessageBox>

#include "base/files.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "test_registry.h"

class MainWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void shows_the_first_python_file_of_its_folder() {
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("a.txt"), "no code"));
    QVERIFY(write_file(folder.filePath("b.py"), "first = 1\r\n"));
    QVERIFY(write_file(folder.filePath("c.py"), "second = 2\n"));
    MainWindow window(folder.path(), folder.path());
    window.show();
    QTRY_VERIFY(qobject_cast<CanvasWidget*>(window.centralWidget()));
    QVERIFY(window.centralWidget()->isAncestorOf(window.focusWidget()));  // keys work at once
    const CanvasScene& scene = *static_cast<CanvasWidget*>(window.centralWidget())->canvas_scene();
    QCOMPARE(scene.document().text(), "first = 1\r\n");
    QCOMPARE(scene.pyfile_path, folder.filePath("b.py"));
  }

  void says_why_a_file_does_not_open() {
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("latin.py"), "caf\xe9 = 1\n"));
    const MainWindow window(folder.path(), folder.path());
    QTRY_VERIFY(window.findChild<QMessageBox*>());
    QVERIFY(window.findChild<QMessageBox*>()->text().contains("latin.py"));
  }
};

const AddTest<MainWindowTest> add("main_window_test");
#include "main_window_test.moc"
