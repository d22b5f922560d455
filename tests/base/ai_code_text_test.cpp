#include "base/ai_code_text.h"

#include "test_registry.h"

class AiCodeTextTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_python_code_in_an_answer_data() {
    QTest::addColumn<QString>("answer");
    QTest::addColumn<QStringList>("blocks");
    const QStringList code = {"  a = 1\n\n  b = 2"};
    QTest::newRow("backquotes") << "Try:\n```python\n  a = 1\n\n  b = 2\n\n```\nDone." << code;
    QTest::newRow("quotes") << "'''python\n  a = 1\n\n  b = 2\n'''" << code;
    QTest::newRow("language line") << "python\n\"\"\"\n  a = 1\n\n  b = 2\n\"\"\"" << code;
    QTest::newRow("other quotes inside") << " ```python \r\n'''\r\n```" << QStringList{"'''"};
    QTest::newRow("in a list") << "1. Try:\n\n   ```python\n   if a:\n\n       b\n  c\n   ```"
                               << QStringList{"if a:\n\n    b\nc"};
    QTest::newRow("two blocks") << "```python\na\n```\ntext\n```python\nb\n```"
                                << QStringList{"a", "b"};
    QTest::newRow("never closed") << "```python\na\n'''\nb \n" << QStringList{"a\n'''\nb"};
    QTest::newRow("only blank lines") << "```python\n\n  \n```" << QStringList();
    QTest::newRow("no Python") << "```\na\n```\n```java\nb\n```\npython\n```\nc" << QStringList();
    QTest::newRow("fence without code") << "```python" << QStringList();
    QTest::newRow("language line at the end") << "python" << QStringList();
  }

  void finds_the_python_code_in_an_answer() {
    QFETCH(QString, answer);
    QTEST(extract_python_code_blocks(answer), "blocks");
  }

  void splits_code_where_it_leaves_its_block() {
    const IndentEntries entries = split_indent_entries("\tif a: \n\n \t   b\n  \nc\n        d");
    QCOMPARE(entries, IndentEntries({{4, "if a:"}, {8, "b"}, {0, "c"}, {8, "d"}}));

    using Parts = std::pair<IndentEntries, IndentEntries>;
    QCOMPARE(split_entries_at_dedent(entries + IndentEntries{{0, " "}}, 4),
             Parts(entries.first(2), entries.last(2)));
    QCOMPARE(split_entries_at_dedent(entries, 8), Parts({}, entries));
    QCOMPARE(split_entries_at_dedent(entries, 0), Parts({}, entries));

    QCOMPARE(join_indent_entries(entries), "    if a:\n        b\nc\n        d");
    QCOMPARE(join_indent_entries(entries, 6), "if a:\n  b\nc\n  d");
    QCOMPARE(join_indent_entries({{0, "a \n"}, {4, ""}}, 4), "a ");
  }
};

const AddTest<AiCodeTextTest> add("ai_code_text_test");
#include "ai_code_text_test.moc"
