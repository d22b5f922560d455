#include "shell/canvas_services.h"

#include <QLabel>
#include <QLineEdit>

#include "canvas/canvas_widget.h"
#include "canvas/windows/canvas_program_window.h"
#include "run/console/console_dock.h"
#include "shell/look/theme.h"
#include "shell/main_window.h"
#include "test_registry.h"

class CanvasServicesTest : public QObject {
  Q_OBJECT
 private slots:
  void the_program_window_searches_its_text() {
    apply_theme(*qApp);
    const QTemporaryDir folder;
    const MainWindow main_window(folder.path());
    CanvasHost& host = main_window.findChild<FolderScene*>()->main_window();
    for (const Language language : {Language::English, Language::Chinese}) {
      host.state.language = language;
      CanvasWidget canvas(host);
      CanvasProgramWindow& window = *canvas.program_window();
      window.setText("a = 1\nb = a\n");
      QTest::qWait(0);
      QCOMPARE(window.width(), 430);  // all fits
      auto* line = window.findChild<QLineEdit*>();
      QTest::keyClicks(line, "a");
      QTest::keyClick(line, Qt::Key_Return);
      QVERIFY(window.findChild<QLabel*>()->text().contains("2/2"));
      QCOMPARE(window.width(), 430);
    }
  }

  void the_console_keeps_its_place_when_such_a_pane_goes() {
    const QTemporaryDir folder;
    const MainWindow main_window(folder.path());
    CanvasHost& host = main_window.findChild<FolderScene*>()->main_window();
    const auto floats = [&host] { return ConsoleOutputDock(host.state, {}).has_floated(); };
    {
      ConsoleOutputDock console(host.state, {});
      console.setFloating(true);
      console.show();
    }
    QVERIFY(floats());
    {
      CanvasWidget canvas(host);
      canvas.program_window()->setText("a = 1\n");
    }
    QVERIFY(floats());
  }
};

const AddTest<CanvasServicesTest> add("canvas_services_test");
#include "canvas_services_test.moc"
