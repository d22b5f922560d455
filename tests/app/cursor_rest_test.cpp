#include "app/cursor_rest.h"

#include <QLineEdit>
#include <QStyleHints>

#include "test_registry.h"

class CursorRestTest : public QObject {
  Q_OBJECT
 private slots:
  void whatever_the_user_does_makes_a_resting_cursor_blink() {
    QLineEdit field;
    field.show();
    field.activateWindow();
    QVERIFY(QTest::qWaitForWindowActive(&field));
    const int flash_time = QGuiApplication::styleHints()->cursorFlashTime();
    QVERIFY(flash_time > 0);
    const auto blinks = [] { return QGuiApplication::styleHints()->cursorFlashTime() > 0; };
    const CursorRest rest(std::chrono::milliseconds(20));
    const std::pair<const char*, std::function<void()>> actions[] = {
        {"key", [&] { QTest::keyClick(&field, Qt::Key_A); }},
        {"button", [&] { QTest::mouseClick(&field, Qt::LeftButton); }},
        {"composed text",
         [&] {
           QInputMethodEvent event("x", {});
           QCoreApplication::sendEvent(&field, &event);
         }},
        {"focus",
         [&] {
           field.clearFocus();
           field.setFocus();
         }},
    };
    for (const auto& [name, act] : actions) {
      QTRY_VERIFY2(!blinks(), name);
      act();
      QVERIFY2(blinks(), name);
    }
    QCOMPARE(QGuiApplication::styleHints()->cursorFlashTime(), flash_time);
  }
};

const AddTest<CursorRestTest> add("cursor_rest_test");
#include "cursor_rest_test.moc"
