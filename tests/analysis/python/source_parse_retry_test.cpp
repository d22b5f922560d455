#include "analysis/python/source_parse_retry.h"

#include "base/python_text.h"
#include "test_registry.h"

class SourceParseRetryTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }

  void failing_lines_are_blanked_data() {
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("parsed");  // null: nothing can be parsed
    QTest::addColumn<QList<qsizetype>>("blanked");
    const auto row = [](const char* name, const QString& code, const QString& parsed,
                        const QList<qsizetype>& blanked) {
      QTest::newRow(name) << code << parsed << blanked;
    };
    row("no lines", "", "", {});
    row("nothing wrong", "a = 1\n", "a = 1\n", {});
    row("one line", "if a:\n  b = 1\n  b == = 2\n  c = 3\n", "if a:\n  b = 1\n  \n  c = 3\n", {2});
    row("the first line", "a = = 1\nb = 2\n", "\nb = 2\n", {0});
    row("block missing", "a = 1\nif a:\n\n\nb = 2\n", "a = 1\n\n\n\nb = 2\n", {1});
    row("block missing at the beginning", "if a:\nb = 2\n", "\nb = 2\n", {0});
    row("block missing at the end", "a = 1\n\ndef f():", "a = 1\n\n\n", {2});
    row("block missing, then blank lines", "a = 1\ndef f():\n\n\n", "a = 1\n\n\n\n", {1});
    row("block missing in a class", "class A:\n  def f(self):\n    pass\n  def g(self):\n",
        "class A:\n  def f(self):\n    pass\n    \n", {3});
    row("byte-order mark", "\ufeffimport a\nb = = 1\n", "\ufeffimport a\n\n", {1});
    const QString bad = "a = 1\nb = = 2\n";
    const QString good = "a = 1\n\n";
    row("six lines", bad.repeated(6) + "c = 3\n", good.repeated(5) + "a = 1\n", {1, 3, 5, 7, 9});
    row("five lines and a missing block", bad.repeated(5) + "a = 1\nif a:\nb = 2\n",
        good.repeated(5) + "a = 1\n", {1, 3, 5, 7, 9});
    row("text without an end", "a = 1\ndef f():\n  \"\"\"b\n" + QString("  c d\n").repeated(9),
        "a = 1\n", {2, 3, 4, 5, 6});
    row("too deep", QString("-").repeated(100'000) + "1\n", {}, {});
  }

  void failing_lines_are_blanked() {
    QFETCH(QString, code);
    QFETCH(QString, parsed);
    QFETCH(QList<qsizetype>, blanked);
    const Result<PartlyParsedLines> result =
        parse_with_blanked_lines(split_lines(code, LineEnds::Keep));
    QVERIFY(result);
    QCOMPARE(combine_code(result->lines), parsed);
    QCOMPARE(result->error_lines_no, blanked);
    QCOMPARE(result->module.has_value(), !parsed.isNull());
  }

  void missing_python_is_an_error() {
    set_python_interpreter("/nowhere/python3");
    QVERIFY(!parse_with_blanked_lines({"a = 1\n"}));
    set_python_interpreter("/usr/bin/python3");
  }

  void the_nearest_line_with_text_is_found() {
    const QStringList lines = {"\n", "a\n", " \t\n", ""};
    const std::pair<int, int> cases[] = {{3, 1}, {1, 1}, {0, -1}, {-1, -1}, {9, 1}};
    for (const auto& [index, found] : cases)
      QCOMPARE(get_index_of_the_first_up_no_empty_line(lines, index), found);
  }
};

const AddTest<SourceParseRetryTest> add("source_parse_retry_test");
#include "source_parse_retry_test.moc"
