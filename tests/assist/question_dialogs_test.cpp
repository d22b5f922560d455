#include "assist/question_dialogs.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QTextEdit>

#include "test_registry.h"

namespace {

// A dialog as a user has it before him, and what was answered.
struct AskedUser {
  explicit AskedUser(const QuestionFields& fields = {})
      : dialog(ask_ai_dialog(&window, Language::English, fields,
                             [this](const std::optional<QString>& text) { answers += text; })),
        box(dialog->findChild<QTextEdit*>()) {
    if (!QTest::qWaitForWindowActive(dialog.data())) qFatal("no dialog");
  }
  void press(int key, Qt::KeyboardModifiers modifiers = {}) const {
    QTest::keyClick(QApplication::focusWidget(), Qt::Key(key), modifiers);
  }
  void click(const QString& text) const {
    for (QAbstractButton* button : dialog->findChild<QDialogButtonBox*>()->buttons())
      if (button->text() == text) return button->click();
    qFatal("no such button");
  }

  QWidget window;
  QList<std::optional<QString>> answers;
  const QPointer<QDialog> dialog;
  const QPointer<QTextEdit> box;
};

}  // namespace

class QuestionDialogsTest : public QObject {
  Q_OBJECT
 private slots:
  void each_way_out_gives_one_answer() {
    using Way = std::function<void(const AskedUser&)>;
    const std::pair<Way, std::optional<QString>> ways[] = {
        {[](const AskedUser& user) { user.click("Finish"); }, "a\n<b>"},
        {[](const AskedUser& user) { user.press(Qt::Key_Return, Qt::ControlModifier); }, "a\n<b>"},
        {[](const AskedUser& user) { user.click("Cancel"); }, std::nullopt},
        {[](const AskedUser& user) { user.press(Qt::Key_Escape); }, std::nullopt},
        {[](const AskedUser& user) { user.dialog->close(); }, std::nullopt}};
    for (const auto& [leave, answer] : ways) {
      const AskedUser user({.question = "a\n<b>"});
      QVERIFY(user.answers.isEmpty());
      leave(user);
      QCOMPARE(user.answers, {answer});
      QTRY_VERIFY(!user.dialog);
    }
  }

  void typing_goes_on_with_the_question() {
    const AskedUser user({.question = "first\nsecond"});
    QCOMPARE(QApplication::focusWidget(), user.box);
    user.press(Qt::Key_Return);
    user.press('C');
    user.press(Qt::Key_Tab);
    QVERIFY(!user.box->hasFocus());
    QCOMPARE(user.box->toPlainText(), "first\nsecond\nc");
  }

  void return_ends_a_text_of_one_line() {
    const AskedUser user({.has_lines = false});
    user.press('K');
    user.press(Qt::Key_Return);
    QCOMPARE(user.answers, {"k"});
  }

  void the_box_is_as_high_as_its_text() {
    const AskedUser user({.question = QString("long ").repeated(50)});  // in three lines
    const int height = user.box->height();
    QVERIFY2(height > 60 && height < 100, qPrintable(QString::number(height)));
    const int others = user.dialog->height() - height;
    user.box->setPlainText(QString("\n").repeated(50));
    QTRY_COMPARE(user.box->height(), 150);
    user.box->clear();
    QTRY_VERIFY(user.box->height() < 50);
    QCOMPARE(user.dialog->height(), others + user.box->height());
  }
};

const AddTest<QuestionDialogsTest> add("question_dialogs_test");
#include "question_dialogs_test.moc"
