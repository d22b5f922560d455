#include "assist/debugging/debug_file_dialog.h"

#include <QComboBox>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>

#include "assist/dialog_user.h"
#include "base/files.h"

namespace {

struct FileChooser : DialogUser {
  explicit FileChooser(const DebugFileFields& fields)
      : DialogUser([&, this](QWidget* parent) {
          return choose_debug_file(parent, Language::English, fields,
                                   [this](const QString& file) { chosen += file; });
        }),
        input(dialog->findChild<QComboBox*>()) {}

  QStringList chosen;
  const QPointer<QComboBox> input;
};

}  // namespace

class DebugFileDialogTest : public QObject {
  Q_OBJECT
 private slots:
  void init() {
    folder_ = std::make_unique<QTemporaryDir>();
    fields_ = {.window_title = ui_text("Choose", "选择"),
               .working_file = [this] { return working_file_; },
               .folder = "/project",
               .history_file = folder_->filePath("history.txt")};
    working_file_ = "/w/working.py";
  }
  void cleanup() { QVERIFY(QThreadPool::globalInstance()->waitForDone()); }

  void takes_the_typed_file_or_the_one_in_work() {
    const std::pair<QString, QString> cases[] = {
        {"", "/w/working.py"}, {" /b c.py ", "/b c.py"}, {"./x/../d/e.py", "/project/d/e.py"}};
    for (const auto& [typed, file] : cases) {
      const FileChooser user(fields_);
      QCOMPARE(user.input->lineEdit()->placeholderText(), "working.py");
      user.type(typed);
      user.press(Qt::Key_Return);
      QCOMPARE(user.chosen, QStringList(file));
      QTRY_VERIFY(!user.dialog);
      QVERIFY(QThreadPool::globalInstance()->waitForDone());
    }
    QCOMPARE(*read_file(fields_.history_file), "/project/d/e.py\n/b c.py\n/w/working.py\n");
  }

  void earlier_files_change_nothing_that_is_typed() {
    QVERIFY(write_file(fields_.history_file, "/A.py\n/b.py\n"));
    fields_.file = "/old.py";
    const FileChooser user(fields_);
    QCOMPARE(user.input->currentText(), "/old.py");
    user.type("/a.py");  // in its place
    QTRY_COMPARE(user.input->count(), 2);
    QCOMPARE(user.input->currentText(), "/a.py");
    user.press(Qt::Key_Down);
    user.press(Qt::Key_Down);
    QCOMPARE(user.input->currentText(), "/b.py");
    user.press(Qt::Key_A, Qt::ControlModifier);
    user.type("/a.py");
    user.press(Qt::Key_Return);
    QCOMPARE(user.chosen, QStringList("/a.py"));
  }

  void stays_until_there_is_a_file() {
    working_file_.clear();
    const FileChooser user(fields_);
    const auto complains = [&user] {
      for (const QLabel* label : user.dialog->findChildren<QLabel*>())
        if (label->isVisible() && label->text() == "No Python file.") return true;
      return false;
    };
    QVERIFY(!complains());
    user.press(Qt::Key_Return);
    QVERIFY(complains());
    user.type("/");
    QVERIFY(!complains());
    user.press(Qt::Key_Backspace);
    working_file_ = "/w/new.py";
    user.press(Qt::Key_Return);
    QCOMPARE(user.chosen, QStringList("/w/new.py"));
  }

  void a_file_can_be_looked_for() {
    const FileChooser user(fields_);
    user.click("Browse...");
    emit user.dialog->findChild<QFileDialog*>()->fileSelected("/found.py");
    user.click("OK");
    QCOMPARE(user.chosen, QStringList("/found.py"));
  }

 private:
  std::unique_ptr<QTemporaryDir> folder_;
  QString working_file_;
  DebugFileFields fields_;
};

const AddTest<DebugFileDialogTest> add("debug_file_dialog_test");
#include "debug_file_dialog_test.moc"
