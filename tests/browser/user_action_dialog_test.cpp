/*
 * Opens the dialog that waits for a user's action and ends it in five ways: by either button, by
 * Escape, by closing, and by its own timer noticing that the action is done. Each way must call
 * back exactly once and delete the dialog.
 */
#include "browser/user_action_dialog.h"

#include <QDialog>
#include <QPushButton>
#include <QTimer>

#include "printed.h"
#include "test_registry.h"

class UserActionDialogTest : public QObject {
  Q_OBJECT
 private slots:
  void ends_once_with_what_the_user_did_data();
  void ends_once_with_what_the_user_did();
};

void UserActionDialogTest::ends_once_with_what_the_user_did_data() {
  using Act = std::function<void(QDialog&)>;
  QTest::addColumn<Act>("act");
  QTest::addColumn<bool>("is_done");
  const auto click = [](int button) {
    return Act([button](QDialog& dialog) {
      QTest::mouseClick(dialog.findChildren<QPushButton*>()[button], Qt::LeftButton);
    });
  };
  QTest::newRow("done") << click(0) << true;
  QTest::newRow("cancel") << click(1) << false;
  QTest::newRow("Escape") << Act([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); })
                          << false;
  QTest::newRow("closed") << Act([](QDialog& dialog) { dialog.close(); }) << false;
  // The check in the test succeeds at its second call; an interval of 0 brings that about at once.
  QTest::newRow("noticed at the second look")
      << Act([](QDialog& dialog) { dialog.findChild<QTimer*>()->setInterval(0); }) << true;
}

void UserActionDialogTest::ends_once_with_what_the_user_did() {
  QFETCH(std::function<void(QDialog&)>, act);
  QFETCH(bool, is_done);
  int looks = 0;
  QList<bool> ends;
  const QString output = printed([&] {
    wait_for_user_action_dialog(
        "Log in", [&looks] { return ++looks == 2; }, Language::English,
        [&ends](bool done) { ends += done; });
    // The call above has returned while its dialog is still open. The QPointer turns null when the
    // dialog is deleted.
    const QPointer<QDialog> dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    QVERIFY(dialog);
    act(*dialog);
    QTRY_VERIFY(!dialog);
  });
  QCOMPARE(ends, QList<bool>{is_done});
  // Integer division: one look gives 0 lines, the successful second one gives 1.
  QCOMPARE(output.count("[INFO]"), looks / 2);
  QCOMPARE(output.count(is_done ? "[SUCCESS]" : "[CANCEL]"), 1);
}

const AddTest<UserActionDialogTest> add("user_action_dialog_test");
#include "user_action_dialog_test.moc"
