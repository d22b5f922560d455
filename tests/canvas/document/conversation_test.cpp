#include "canvas/document/conversation.h"

#include "canvas/document/document_check.h"
#include "canvas/document/random_edits.h"
#include "test_registry.h"

class ConversationTest : public QObject {
  Q_OBJECT

 private slots:
  void each_line_is_a_part_of_the_talk() {
    using enum TalkLine;
    const QList<std::pair<const char*, TalkLine>> lines{
        {"def f(:", Question},
        {"```", Question},
        {"", Question},
        {"Ai answer:", AnswerHead},
        {"## A heading", Heading},
        {"#1 is none", Answer},
        {"Like this (or so:", Answer},
        {"```py", Fence},
        {"def g(a,", Code},
        {"Ai answer:", Code},
        {"```", FenceEnd},
        {"  ``` Shell", OtherFence},
        {"```python", OtherCode},
        {"  ```", FenceEnd},
        {"```x``` is a name", Answer},
        {"Ai answer:", Answer},
        {"```", Fence},
        {"it breaks off", Code},
        {"My question:", Question},
        {"And then?", Question},
        {"Ai answer:", AnswerHead},
    };
    QString text;
    for (const auto& [line, talk_line] : lines) text += QString(line) + '\n';
    const CanvasDocument document(text, CanvasDocument::Reading::Conversation);
    for (int i = 0; i < lines.size(); ++i) {
      const CodeLine& line = *document.item_line_list_as_codelineno()[i];
      QVERIFY2(line.talk_line() == lines[i].second, lines[i].first);
      QCOMPARE(line.lexer_state().is_open(), i == 9);
      QVERIFY(!line.house());
    }
    QCOMPARE(fence_language(u"  ``` Shell x"), u"Shell");
  }

  void edits_leave_what_reading_the_text_anew_would_give() {
    for (quint32 seed = 0; seed < 20; ++seed) {
      CanvasDocument document("why\n\nAi answer:\nso\n```\nx = (\n```\nand\n",
                              CanvasDocument::Reading::Conversation);
      RandomEdits edits(document, seed);
      for (int i = 0; i < 60; ++i) {
        const QString edit = edits.edit();
        QVERIFY2(fault_of(document).isEmpty(), qPrintable(edit + ": " + fault_of(document)));
      }
      edits.undo_all();
      QCOMPARE(fault_of(document), "");
    }
  }

  void prose_is_broken_where_people_would_break_it_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("broken");
    const auto same = [](const char* name, const QString& text) {
      QTest::newRow(name) << text << text;
    };
    QTest::newRow("at blanks") << "one two  three four"
                               << "one two\nthree four";
    QTest::newRow("numbers") << "2, 3, 5, 7, 1.5 -2 10%"
                             << "2, 3, 5,\n7, 1.5 -2\n10%";
    QTest::newRow("line ends stay") << "one\n\ntwo three four\n"
                                    << "one\n\ntwo three\nfour\n";
    QTest::newRow("a list") << "- one two three\n  12. four five six"
                            << "- one two\n  three\n  12. four\n      five\n      six";
    QTest::newRow("a tab in front") << "- a\n\tone two"
                                    << "- a\n\tone\n        two";
    QTest::newRow("Chinese") << QString("潮汐表说明，水深足够。")
                             << QString("潮汐表说\n明，水深足\n够。");
    QTest::newRow("both") << QString("用 plan() 计算时间") << QString("用 plan()\n计算时间");
    same("a long word", "https://example.org/a-b-c?d=e");
    QTest::newRow("a word with hyphens") << "see a-b-c-d-e-f"
                                         << "see\na-b-c-d-e-f";
    QTest::newRow("an emoji of several characters") << "12345678👨‍👩‍👧‍👦"
                                                    << "12345678\n👨‍👩‍👧‍👦";
    same("code", "```\nx = one + two + three\n```");
    same("code without fences", "    x = one + two + three");
    same("a table", "| one | two | three |");
    same("a heading", "## one two three four");
    QTest::newRow("no new fence") << "one two ```x"
                                  << "one\ntwo ```x";
    same("blanks at the end", "one two th  ");
  }

  void prose_is_broken_where_people_would_break_it() {
    QFETCH(QString, text);
    QFETCH(QString, broken);
    QCOMPARE(break_prose(text, 10), broken);
  }
};

const AddTest<ConversationTest> add("conversation_test");
#include "conversation_test.moc"
