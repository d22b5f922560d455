#include "shell/main_window.h"

#include <QAbstractButton>
#include <QMessageBox>

#include "base/files.h"
#include "base/state_file_names.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "test_registry.h"

namespace {

CanvasWidget* canvas_of(const MainWindow& window) {
  return qobject_cast<CanvasWidget*>(window.centralWidget());
}

// The text of the box that the window shows; empty without one.
QString question_of(const MainWindow& window) {
  const auto* box = window.findChild<QMessageBox*>();
  return box ? box->text() : QString();
}

void answer(const MainWindow& window, const QString& button) {
  for (QAbstractButton* each : window.findChild<QMessageBox*>()->buttons())
    if (each->text() == button) each->click();
}

void type(const MainWindow& window, const QString& text) {
  QTRY_VERIFY(canvas_of(window)->isVisible());
  CanvasScene& scene = *canvas_of(window)->canvas_scene();
  scene.edit().enter({scene.document().get_item_line_by_lineno_in_pyfile(1), -1});
  QTest::keyClicks(window.focusWidget(), text);
}

}  // namespace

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

  void what_is_typed_is_on_disk_when_the_window_goes() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("tide.py");
    QVERIFY(write_file(path, "a = 1\n"));
    for (const bool is_closed : {true, false}) {  // a session can end without closing windows
      MainWindow window(folder.filePath("resources"), folder.path());
      window.show();
      QTRY_VERIFY(canvas_of(window));
      QVERIFY(QTest::qWaitForWindowActive(&window));
      type(window, "2");
      if (is_closed) QVERIFY(window.close());
    }
    QCOMPARE(*read_file(path), "a = 122\n");
    QCOMPARE(*read_file(backup_file_path(folder.filePath("resources"), path)), "a = 12\n");
  }

  void unsaved_text_is_given_up_only_when_the_user_says_so() {
    const QTemporaryDir folder;
    const QString project = folder.filePath("project");
    QVERIFY(QDir().mkdir(project) && write_file(project + "/tide.py", "a = 1\n"));
    MainWindow window(folder.path(), project);
    window.show();
    QTRY_VERIFY(canvas_of(window));
    QVERIFY(QTest::qWaitForWindowActive(&window));
    type(window, "2");
    QVERIFY(QDir().rename(project, folder.filePath("aside")));

    QVERIFY(!window.close());
    QVERIFY(question_of(window).contains(project + "/tide.py"));
    answer(window, "Cancel");
    QTRY_COMPARE(question_of(window), "");
    QVERIFY(window.isVisible());
    window.activateWindow();                      // no window manager does it here
    QTest::keyClicks(window.focusWidget(), "3");  // the line has stayed in edit

    QVERIFY(!window.close());
    answer(window, "Close");
    QVERIFY(!window.isVisible());
    QVERIFY(QDir().rename(folder.filePath("aside"), project));
    QVERIFY(window.close());
    QCOMPARE(canvas_of(window)->canvas_scene()->document().text(), "a = 123\n");
  }

  void a_large_file_is_opened_only_after_a_question() {
    const QTemporaryDir folder;
    QVERIFY(write_file(folder.filePath("large.py"),
                       QByteArray(1'100, '#').append('\n').repeated(10'000)));
    const MainWindow window(folder.path(), folder.path());
    QTRY_VERIFY(question_of(window).contains("large.py has 11 MB"));
    QVERIFY(!canvas_of(window));
    answer(window, "Open");
    QTRY_VERIFY_WITH_TIMEOUT(canvas_of(window), 60'000);
  }
};

const AddTest<MainWindowTest> add("main_window_test");
#include "main_window_test.moc"
