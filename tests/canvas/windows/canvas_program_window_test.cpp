#include "canvas/windows/canvas_program_window.h"

#include <QPushButton>

#include "base/files.h"
#include "canvas/test_canvas.h"
#include "test_registry.h"

class CanvasProgramWindowTest : public QObject {
  Q_OBJECT
 private slots:
  void rebuilds_the_canvas_from_the_text_that_was_shown() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("tide.py");
    const QString shown = "if a<b and c>d:\r\n\tx = '\u00a0'\r\n";
    QVERIFY(write_file(path, shown.toUtf8()));
    TestCanvas canvas(shown);
    canvas.host().state.up_res_path = folder.filePath("resources");
    canvas.scene().saving().take_file(path, shown);
    const auto type = [&canvas](const QString& letters) {
      canvas.scene().edit().enter({canvas.line(2), -1});
      QTest::keyClicks(&canvas.view(), letters);
    };
    canvas.widget.show();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    type("  # first");
    QVERIFY(canvas.scene().saving().canvas_scene_to_py_complete());
    const QString backup = canvas.scene().saving().backup_path.value();
    QCOMPARE(*read_file(backup), shown.toUtf8());

    CanvasProgramWindow& window = *canvas.widget.program_window();
    auto* rebuild = window.findChild<QPushButton*>();
    rebuild->click();  // nothing has been shown yet
    const QString text = canvas.scene().document().text();
    window.setText(text);
    rebuild->click();
    QCOMPARE(canvas.messages, QStringList("The canvas has this text already."));
    window.activateWindow();
    QTRY_COMPARE(QApplication::activeWindow(), &window);
    QTest::keyClick(window.windowHandle(), Qt::Key_Escape);
    QVERIFY(window.isHidden());
    canvas.messages.clear();

    canvas.widget.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&canvas.widget));
    type(" and more");
    rebuild->click();
    QCOMPARE(canvas.messages.size(), 1);
    canvas.answer(false);
    QVERIFY(canvas.scene().document().text() != text);
    canvas.answer(true);
    QCOMPARE(canvas.scene().document().text(), text);
    QVERIFY(canvas.scene().saving().finish_writing());
    QCOMPARE(*read_file(path), text.toUtf8());
    QVERIFY(!canvas.widget.undo_stack.canUndo());
    QCOMPARE(*read_file(backup), shown.toUtf8());
    QCOMPARE(canvas.messages.size(), 1);
  }
};

const AddTest<CanvasProgramWindowTest> add("canvas_program_window_test");
#include "canvas_program_window_test.moc"
