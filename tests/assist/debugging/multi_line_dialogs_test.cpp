#include "assist/debugging/multi_line_dialogs.h"

#include <QListWidget>
#include <QPlainTextEdit>

#include "test_registry.h"

class MultiLineDialogsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_text_comes_with_whether_it_was_accepted() {
    for (const bool accept : {true, false}) {
      QWidget window;
      auto* dialog = new MultiLineInputDialog(ui_text("Code", "代码"), Language::English, &window);
      std::optional<std::pair<QString, bool>> answer;
      dialog->getMultiLineText([&](const QString& text, bool is_accepted) {
        answer = {text, is_accepted};
      });
      auto* editor = dialog->findChild<QPlainTextEdit*>();
      QTest::keyClicks(editor, "a:\r\tb");
      accept ? dialog->accept() : dialog->reject();
      QCOMPARE(answer, std::pair(QString("a:\n\tb"), accept));
    }
  }

  void a_suggestion_is_put_in_at_the_text_cursor() {
    QString asked;
    MultiLineInputWithSuggestions dialog(
        ui_text("Code", "代码"), Language::English, nullptr, [&](int line, int column) {
          asked = QString("%1:%2").arg(line).arg(column);
          return dialog.getText().endsWith("pr") ? QStringList{"int", "operty"} : QStringList();
        });
    dialog.show();
    const auto* list = dialog.findChild<QListWidget*>();
    QTest::keyClicks(dialog.findChild<QPlainTextEdit*>(), "\rpr");
    QCOMPARE(asked, "2:2");
    QVERIFY(list->isVisible());
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {},
                      list->visualItemRect(list->item(1)).center());
    QCOMPARE(dialog.getText(), "\nproperty");
    QVERIFY(!list->isVisible());
  }
};

const AddTest<MultiLineDialogsTest> add("multi_line_dialogs_test");
#include "multi_line_dialogs_test.moc"
