/*
 * Checks the exchange of words and numbers by lookup tables, and the gathering of table columns
 * into sets.
 */
#include "base/score_records.h"

#include "test_registry.h"

class ScoreRecordsTest : public QObject {
  Q_OBJECT
 private slots:
  void words_and_their_numbers_replace_each_other() {
    const QHash<QString, qint64> numbers = {{"open", 3}, {"文件", -12}};
    const QHash<qint64, QString> words = {{3, "open"}, {-12, "文件"}};
    // Words and numbers without an entry are dropped and the rest joined by single blanks. Text
    // that is no number, such as 3a, makes the whole call fail.
    QCOMPARE(words_to_indices_text(" open\tthe  文件 ", numbers), "3 -12");
    QCOMPARE(words_to_indices_text("the", numbers), "");
    QCOMPARE(indices_to_words_text("+3   7 -12\n", words).value_or("failed"), "open 文件");
    QCOMPARE(indices_to_words_text(" \t", words).value_or("failed"), "");
    QVERIFY(!indices_to_words_text("3 3a", words));
  }

  void each_column_becomes_a_set() {
    const std::array<QSet<QString>, 3> expected = {{{"1", "2"}, {"a"}, {"x", "y"}}};
    // Both rows hold "a", which the second set keeps once.
    QCOMPARE(collect_column_sets({{"1", "a", "x"}, {"2", "a", "y"}}), expected);
  }
};

const AddTest<ScoreRecordsTest> add("score_records_test");
#include "score_records_test.moc"
