#include "shell/files/folder_select_dialog.h"

#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>

#include "test_registry.h"

namespace {

// Shown, and done with looking for the folders.
struct TestDialog : FolderSelectDialog {
  explicit TestDialog(const QStringList& paths) : FolderSelectDialog(paths, Language::English) {
    open();
    QThreadPool::globalInstance()->waitForDone();
    QCoreApplication::sendPostedEvents();
  }
  QListWidget& list() const { return *findChild<QListWidget*>(); }
  using Click = void(QWidget*, Qt::MouseButton, Qt::KeyboardModifiers, QPoint, int);
  void press(int row, Click click = QTest::mouseClick) const {
    const QPoint place = list().visualItemRect(list().item(row)).center();
    click(list().viewport(), Qt::LeftButton, {}, place, -1);
  }
};

}  // namespace

class FolderSelectDialogTest : public QObject {
  Q_OBJECT
 private slots:
  void a_typed_path_wins_over_the_list() {
    const QTemporaryDir folder;
    const TestDialog dialog({folder.path(), folder.path() + "/."});
    QCOMPARE(dialog.selected_folder_path(), folder.path());
    dialog.press(1);
    const std::pair<const char*, QString> cases[] = {
        {"", folder.path() + "/."}, {"  ", folder.path() + "/."}, {" /tmp/x  ", "/tmp/x"}};
    for (const auto& [typed, path] : cases) {
      dialog.findChild<QLineEdit*>()->setText(typed);
      QCOMPARE(dialog.selected_folder_path(), path);
    }
  }

  void stays_in_front_of_its_window() {
    QWidget window;
    window.show();
    FolderSelectDialog dialog({}, Language::English, &window);
    dialog.open();
    const QPoint place = window.mapFromGlobal(dialog.pos());
    window.move(window.pos() + QPoint(100, 50));
    QTRY_COMPARE(window.mapFromGlobal(dialog.pos()), place);
  }

  void only_buttons_end_it() {
    const QTemporaryDir folder;
    const std::pair<const char*, int> cases[] = {
        {"OK", QDialog::Accepted}, {"Cancel", QDialog::Rejected}, {"Other", 100}};
    for (const auto& [text, result] : cases) {
      const TestDialog dialog({folder.path(), folder.path() + "/."});
      dialog.press(1, QTest::mouseDClick);
      QVERIFY(dialog.isVisible());
      QCOMPARE(dialog.list().currentRow(), 1);
      QSignalSpy finished(&dialog, &QDialog::finished);
      for (QPushButton* button : dialog.findChildren<QPushButton*>())
        if (button->text().remove('&') == text) button->click();
      QCOMPARE(finished.value(0).value(0), result);
    }
  }

  void folders_that_are_gone_cannot_be_chosen() {
    const QTemporaryDir folder;
    const QString gone = folder.filePath("gone");
    const TestDialog dialog({gone, folder.path(), gone, folder.path()});
    QCOMPARE(dialog.list().currentRow(), 1);
    dialog.press(2);
    QCOMPARE(dialog.selected_folder_path(), folder.path());
    QTest::keyClick(&dialog.list(), Qt::Key_Down);
    QCOMPARE(dialog.list().currentRow(), 3);
    QCOMPARE(TestDialog({gone}).selected_folder_path(), "");
  }
};

const AddTest<FolderSelectDialogTest> add("folder_select_dialog_test");
#include "folder_select_dialog_test.moc"
