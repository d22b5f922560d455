#include "shell/look/text_dialogs.h"

#include <QClipboard>
#include <QPushButton>
#include <QTextEdit>

#include "test_registry.h"

namespace {

void click(const QDialog& dialog, const QString& text) {
  for (auto* button : dialog.findChildren<QPushButton*>())
    if (button->text() == text) return button->click();
  QFAIL("no such button");
}

}  // namespace

class TextDialogsTest : public QObject {
  Q_OBJECT
 private slots:
  void a_text_is_changed_and_copied() {
    EditTextDialog dialog("  first\n", Language::Chinese);
    dialog.open();
    auto* edit = dialog.findChild<QTextEdit*>();
    edit->moveCursor(QTextCursor::End);
    QTest::keyClicks(edit, "second ");
    QTest::keyClick(edit, Qt::Key_Return);
    click(dialog, "复制文本");
    QCOMPARE(QGuiApplication::clipboard()->text(), "  first\nsecond \n");
    QVERIFY(dialog.isVisible());
    click(dialog, "确认");
    QCOMPARE(dialog.result(), QDialog::Accepted);
    QCOMPARE(dialog.get_text(), "  first\nsecond \n");
  }

  void an_edited_text_counts_only_when_confirmed() {
    QWidget window;
    std::optional<QString> text;
    const auto take_text = [&](const std::optional<QString>& answer) { text = answer; };
    ask_for_edited_text("a < b", Language::English, take_text, &window);
    QPointer<EditTextDialog> dialog = window.findChild<EditTextDialog*>();
    click(*dialog, "OK");
    QCOMPARE(text, "a < b");
    QTRY_VERIFY(!dialog);
    ask_for_edited_text("a < b", Language::English, take_text, &window);
    QTest::keyClick(window.findChild<EditTextDialog*>(), Qt::Key_Escape);
    QCOMPARE(text, std::nullopt);
  }

  void a_new_prompt_can_be_given_up() {
    const std::pair<const char*, int> cases[] = {{"确定", QDialog::Accepted},
                                                 {"取消", QDialog::Rejected}};
    for (const auto& [button, result] : cases) {
      NewPromptDialog dialog(Language::Chinese);
      dialog.open();
      QTest::keyClicks(dialog.findChild<QTextEdit*>(), "Explain");
      click(dialog, button);
      QCOMPARE(dialog.result(), result);
      QCOMPARE(dialog.get_text(), "Explain");
    }
  }
};

const AddTest<TextDialogsTest> add("text_dialogs_test");
#include "text_dialogs_test.moc"
