#include "run/programs/trace_parameter_dialog.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QPushButton>

#include "base/files.h"
#include "run/programs/trace_history.h"
#include "test_registry.h"

namespace {

const TraceRow first_row{"load", "x, total", "", "", true};
const TraceRow second_row{"", "", " 行 \"a\\n\"", "Order.price", false};

struct TestDialog : TraceParameterDialog {
  explicit TestDialog(const QString& history_file)
      : TraceParameterDialog({}, history_file, nullptr) {
    show();
  }

  QLineEdit* input(int index) { return findChildren<QLineEdit*>().value(index); }
  QCheckBox* tick(int row) { return findChildren<QCheckBox*>().value(row); }
  void type(int index, const QString& text) {
    input(index)->clear();
    QTest::keyClicks(input(index), text);
  }
  void press(QDialogButtonBox::ButtonRole role) {
    const auto* box = findChild<QDialogButtonBox*>();
    for (QAbstractButton* button : box->buttons())
      if (box->buttonRole(button) == role) return button->click();
  }
};

}  // namespace

class TraceParameterDialogTest : public QObject {
  Q_OBJECT
 private slots:
  // The toolkit would write English, or the language that was chosen since.
  void all_buttons_speak_the_language_of_the_dialog() {
    const QTemporaryDir folder;
    UserSettings settings;
    settings.language = Language::Chinese;
    const TraceParameterDialog dialog(settings, folder.filePath("trace_history.txt"), nullptr);
    QStringList texts;
    for (const QAbstractButton* button : dialog.findChild<QDialogButtonBox*>()->buttons())
      texts += button->text();
    texts.sort();
    QCOMPARE(texts, QStringList({"取消", "添加一行", "确定"}));
  }

  void only_accepted_rows_count() {
    const QTemporaryDir folder;
    const QString history_file = folder.filePath("trace_history.txt");
    TestDialog dialog(history_file);
    QCOMPARE(dialog.rows(), QList<TraceRow>());
    dialog.type(0, first_row.function);
    QVERIFY(dialog.tick(0)->isChecked());
    dialog.type(1, first_row.variables);
    dialog.press(QDialogButtonBox::ResetRole);
    dialog.press(QDialogButtonBox::ResetRole);  // stays empty
    QTest::keyClick(dialog.input(4), Qt::Key_Return);
    QVERIFY(dialog.isHidden());
    QCOMPARE(dialog.rows(), QList{first_row});

    dialog.show();
    dialog.type(0, "other");
    QTest::keyClick(dialog.input(0), Qt::Key_Escape);
    QCOMPARE(dialog.rows(), QList{first_row});
    dialog.show();
    QCOMPARE(dialog.input(0)->text(), first_row.function);
    dialog.tick(0)->click();
    dialog.press(QDialogButtonBox::AcceptRole);
    QVERIFY(!dialog.rows().value(0).is_ticked);
    QVERIFY(QThreadPool::globalInstance()->waitForDone());
    QCOMPARE(read_trace_history(history_file).size(), 1);
  }

  void rows_that_are_no_longer_wanted_keep_their_texts() {
    const QTemporaryDir folder;
    TestDialog dialog(folder.filePath("trace_history.txt"));
    dialog.type(0, "load");
    dialog.press(QDialogButtonBox::AcceptRole);
    dialog.show();
    dialog.type(0, "other");
    dialog.untick_rows();
    QVERIFY(!dialog.tick(0)->isChecked());
    QCOMPARE(dialog.input(0)->text(), "other");
    QCOMPARE(dialog.rows(), (QList<TraceRow>{{"load", "", "", "", false}}));
  }

  void it_begins_with_what_was_accepted_last() {
    const QTemporaryDir folder;
    const QString history_file = folder.filePath("trace_history.txt");
    QVERIFY(add_to_trace_history(history_file, {second_row}));
    QVERIFY(add_to_trace_history(history_file, {first_row, second_row}));
    TestDialog dialog(history_file);
    QTRY_COMPARE(dialog.rows().size(), 2);
    QCOMPARE(dialog.input(1)->text(), first_row.variables);
    QCOMPARE(dialog.input(6)->text(), second_row.lists);
    QVERIFY(!dialog.tick(0)->isChecked() && !dialog.rows()[0].is_ticked);
  }

  void the_history_is_short_and_survives_damage() {
    const QTemporaryDir folder;
    const QString history_file = folder.filePath("trace_history.txt");
    QVERIFY(write_file(history_file, "[[\"a\", \"\", \"\", \"\"]]\n[[\"b\", \n\n{}\n[[1]]\n"));
    QVERIFY(add_to_trace_history(history_file, {second_row}));
    QVERIFY(add_to_trace_history(history_file, {{"a", "", "", ""}}));
    const QList<QList<TraceRow>> history = {{{"a", "", "", ""}}, {second_row}};
    QCOMPARE(read_trace_history(history_file), history);
    for (int i = 0; i < 60; ++i)
      QVERIFY(add_to_trace_history(history_file, {{QString::number(i), "", "", ""}}));
    QCOMPARE(read_trace_history(history_file).size(), 50);
    QCOMPARE(read_trace_history(history_file)[0][0].function, "59");
  }
};

const AddTest<TraceParameterDialogTest> add("trace_parameter_dialog_test");
#include "trace_parameter_dialog_test.moc"
