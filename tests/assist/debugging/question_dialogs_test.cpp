#include "assist/debugging/question_dialogs.h"

#include <QCheckBox>
#include <QTextEdit>

#include "assist/dialog_user.h"

namespace {

struct AskedUser : DialogUser {
  explicit AskedUser(const QuestionFields& fields = {})
      : DialogUser([&, this](QWidget* parent) {
          return ask_ai_dialog(parent, Language::English, fields,
                               [this](const std::optional<QString>& text) { answers += text; });
        }),
        box(dialog->findChild<QTextEdit*>()) {}

  QList<std::optional<QString>> answers;
  const QPointer<QTextEdit> box;
};

// Is asked for a fault in a program.
struct AskedDebugger : DialogUser {
  explicit AskedDebugger(const DebugQuestion& fields)
      : DialogUser([&, this](QWidget* parent) {
          return show_debug_agent_dialog(parent, Language::English, fields,
                                         [this](const GivenQuestion& given) { answers += given; });
        }) {}

  QList<GivenQuestion> answers;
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

  void what_was_typed_before_escape_is_there_again() {
    for (const auto& [has_lines, text] : {std::pair(true, "Why?\nab"), {false, "Why?\nb"}}) {
      const QuestionFields fields{.question = "Why?\n", .has_lines = has_lines};
      const AskedUser first(fields);
      first.press('A');
      first.press(Qt::Key_Escape);
      QTRY_VERIFY(!first.dialog);
      const AskedUser second(fields);  // but no key for an AI
      second.press('B');
      QCOMPARE(second.box->toPlainText(), text);
      second.click("Finish");
      const AskedUser third(fields);
      QCOMPARE(third.box->toPlainText(), "Why?\n");
    }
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

  void a_fault_is_told_in_two_texts() {
    using Way = std::function<void(const AskedDebugger&)>;
    struct {
      Way leave;
      bool is_heard = true;
      bool wants_other_file = false;
    } const ways[] = {
        {[](const AskedDebugger& user) { user.click("Finish"); }},
        {[](const AskedDebugger& user) { user.press(Qt::Key_Return, Qt::ControlModifier); }},
        {[](const AskedDebugger& user) { user.click("Other File..."); }, true, true},
        {[](const AskedDebugger& user) { user.click("Cancel"); }, false},
        {[](const AskedDebugger& user) { user.press(Qt::Key_Escape); }, false}};
    for (const auto& [leave, is_heard, wants_other_file] : ways) {
      const AskedDebugger user(
          {.trace_target_file = "/a.py", .question = "wrong", .additional_info = "since"});
      user.type(" sum");
      user.press(Qt::Key_Tab);
      user.type(" May");
      user.dialog->findChild<QCheckBox*>()->click();
      leave(user);
      QTRY_VERIFY(!user.dialog);
      QCOMPARE(user.answers.size(), is_heard ? 1 : 0);
      if (!is_heard) continue;
      const GivenQuestion& given = user.answers.first();
      QCOMPARE(given.question, "wrong sum");
      QCOMPARE(given.additional_info, "since May");
      QVERIFY(given.should_restart);
      QCOMPARE(given.wants_other_file, wants_other_file);
    }
  }

  void a_further_question_stays_with_its_talk_and_file() {
    const AskedDebugger user({.trace_target_file = "/a.py", .can_start_anew = false});
    QVERIFY(!user.dialog->findChild<QCheckBox*>());
    QVERIFY(!user.button("Other File..."));
    user.click("Finish");
    QVERIFY(!user.answers.value(0).should_restart);
  }

  void a_long_path_makes_no_wide_window() {
    const AskedDebugger user({.trace_target_file = '/' + QString("long").repeated(200) + "/a.py"});
    QCOMPARE(user.dialog->width(), 700);
  }
};

const AddTest<QuestionDialogsTest> add("question_dialogs_test");
#include "question_dialogs_test.moc"
