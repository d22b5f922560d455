#include "shell/bottom_docks.h"

#include <QTabBar>
#include <QWindow>

#include "canvas/completion/voice_word_list_popup.h"
#include "run/console/console_dock.h"
#include "run/debugger/debugger_panel.h"
#include "shell/test_window.h"
#include "test_registry.h"

class BottomDocksTest : public QObject {
  Q_OBJECT
 private slots:
  void a_console_comes_back_where_it_was() {
    TestWindow test;
    const auto show_console = [&test]() -> ConsoleOutputDock& {
      test.start();
      test.choose("Console");
      return *test.window->findChild<ConsoleOutputDock*>();
    };
    ConsoleOutputDock& docked = show_console();
    QVERIFY(docked.isVisible() && !docked.isFloating());
    docked.setFloating(true);
    const QRect place(120, 130, 600, 250);
    docked.setGeometry(place);

    ConsoleOutputDock& floating = show_console();
    QVERIFY(floating.isVisible() && floating.isFloating());
    QCOMPARE(floating.geometry(), place);
    floating.setFloating(false);
    QVERIFY(!show_console().isFloating());
  }

  void an_answer_can_be_typed_into_a_floating_console() {
    const TestWindow test({{"tide.py", "print('Hello', input('Who? '))\n"}});
    test.open("tide.py");
    test.press("Run File");
    QTRY_VERIFY(test.console() && test.console()->toPlainText().endsWith("Who? "));
    auto& console = *test.window->findChild<ConsoleOutputDock*>();
    console.setFloating(true);
    console.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&console));
    QTest::keyClicks(test.console(), "Ann");
    QTRY_VERIFY(test.window->isActiveWindow());
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QTRY_VERIFY(test.console()->toPlainText().contains("Who? Ann\nHello Ann\n"));
    console.setFloating(false);  // it would float in the next window, too
  }

  void an_error_can_be_read_whole_in_the_first_window() {
    const TestWindow test;
    test.window->resize(800, 410);
    test.choose("Console");
    const ConsoleText& output = *test.window->findChild<ConsoleOutputDock*>()->console_output;
    QTRY_VERIFY(output.viewport()->height() >= 9 * output.fontMetrics().lineSpacing());
    QCoreApplication::processEvents();  // the code gets its room later
    const int height = test.window->height();
    test.choose("Console");
    QTRY_VERIFY(!output.isVisible());
    test.choose("Console");
    QTRY_VERIFY(output.isVisible());
    QCoreApplication::processEvents();
    QCOMPARE(test.window->height(), height);
  }

  void the_debugger_keeps_the_height_that_the_user_has_given_it() {
    const TestWindow test({{"tide.py", "a = 1\n"}});
    test.window->resize(1000, 900);
    test.open("tide.py");
    test.press("Debug 37");
    const auto& debugger = *test.window->findChild<DebuggerPanel*>();
    QTRY_VERIFY(!debugger.visibleRegion().isEmpty());
    const int first_height = debugger.height();

    QWindow* window = test.window->windowHandle();
    const QPoint edge = debugger.mapTo(test.window.get(), QPoint(debugger.width() / 2, -2));
    QTest::mousePress(window, Qt::LeftButton, {}, edge);
    QTest::mouseMove(window, edge - QPoint(0, 100));
    QTRY_VERIFY(debugger.height() > first_height + 80);
    QTest::mouseRelease(window, Qt::LeftButton, {}, edge - QPoint(0, 100));
    const int height = debugger.height();

    const QList<QTabBar*> bars = test.window->findChildren<QTabBar*>();
    const auto tabs = std::ranges::find_if(
        bars, [](const QTabBar* bar) { return bar->isVisible() && bar->count() == 2; });
    QVERIFY(tabs != bars.end());
    const int debugger_tab = (*tabs)->currentIndex();
    for (const int tab : {1 - debugger_tab, debugger_tab}) {
      const QPoint place = (*tabs)->mapTo(test.window.get(), (*tabs)->tabRect(tab).center());
      QTest::mousePress(window, Qt::LeftButton, {}, place);
      QTRY_COMPARE(debugger.height() < height, tab != debugger_tab);
      QTest::mouseRelease(window, Qt::LeftButton, {}, place);
    }
    QTRY_COMPARE(debugger.height(), height);

    test.choose("Console");
    QTRY_VERIFY(test.window->findChild<ConsoleOutputDock*>()->isVisible());
    QTRY_VERIFY(qAbs(debugger.height() - height) < 50);  // there are more tabs now
  }

  void offered_words_make_way_for_the_console() {
    const TestWindow test({{"tide.py", "level = 1\n\n"}});
    test.open("tide.py");
    test.window->activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(test.window.get()));
    test.choose("Console");
    test.type("lev", 2);
    const auto words = [&test] {
      for (const auto* popup : test.window->findChildren<VoiceWordListPopup*>())
        if (popup->isVisible()) return true;
      return false;
    };
    QTRY_VERIFY(words());
    QEnterEvent event({}, {}, {});
    QApplication::sendEvent(test.window->findChild<ConsoleOutputDock*>(), &event);
    QTRY_VERIFY(!words());
  }
};

const AddTest<BottomDocksTest> add("bottom_docks_test");

#include "bottom_docks_test.moc"
