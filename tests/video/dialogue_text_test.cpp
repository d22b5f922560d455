#include "video/dialogue_text.h"

#include "test_registry.h"

class DialogueTextTest : public QObject {
  Q_OBJECT
 private slots:
  void a_line_is_a_speaker_and_what_he_says_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QList<DialogueEntry>>("entries");
    QTest::addColumn<QStringList>("lines_without_speaker");
    QTest::addColumn<bool>("has_wide_colons");
    using Entries = QList<DialogueEntry>;
    QTest::newRow("some of all") << "A: Hello\n\n  B : Hi: there  \nno colon here\nC：full-width"
                                 << Entries{{"A", "Hello"}, {"B", "Hi: there"}}
                                 << QStringList{"no colon here", "C：full-width"} << true;
    QTest::newRow("one side is empty")
        << ": text\nA:" << Entries{{"", "text"}, {"A", ""}} << QStringList() << false;
    QTest::newRow("a wide colon in what is said")
        << "A: 他说：好\nand" << Entries{{"A", "他说：好"}} << QStringList("and") << false;
    QTest::newRow("other line ends and blanks")
        << "A:1\r\nB:2\rC:3\u2028\u3000小明\u3000:\u3000你好\u3000"
        << Entries{{"A", "1"}, {"B", "2"}, {"C", "3"}, {"小明", "你好"}} << QStringList() << false;
    QTest::newRow("nothing but blanks") << " \n\t\n\u3000" << Entries{} << QStringList() << false;
  }

  void a_line_is_a_speaker_and_what_he_says() {
    QFETCH(QString, text);
    const TypedDialogue dialogue = read_dialogue(text);
    QTEST(dialogue.entries, "entries");
    QTEST(dialogue.lines_without_speaker, "lines_without_speaker");
    QTEST(dialogue.has_wide_colons, "has_wide_colons");
  }
};

const AddTest<DialogueTextTest> add("dialogue_text_test");
#include "dialogue_text_test.moc"
