#include "voice/words/spoken_text.h"

#include "test_registry.h"

class SpokenTextTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_last_whole_word() {
    using Found = std::optional<QString>;
    QCOMPARE(*find_whole_word("for x in xs: x", "x"), Found("for x in xs: x"));
    QCOMPARE(*find_whole_word("x = 词x", "x"), Found("x"));
    QCOMPARE(*find_whole_word("abc", "b"), Found());
    QVERIFY(!find_whole_word("abc", "("));
  }

  void ends_where_the_text_begins_anew() {
    const std::pair<QString, QString> cases[] = {
        {"a b c d a b e", "a b c d"}, {"a b c", "a b c"}, {"   x y", " x y"}, {"  ", ""},
        {"a b b a", "a b b a"},
    };
    for (const auto& [lines, expected] : cases)
      QCOMPARE(cut_at_repeated_paragraph(lines.split(' ')).split('\n'), expected.split(' '));
  }

  void joins_tens_and_units() {
    const QMap<QString, int> expected = {{"twenty one", 21}, {"ninety one", 91}};
    QCOMPARE(compose_number_words({{"zero", 0}, {"one", 1}}, {{"twenty", 20}, {"ninety", 90}}),
             expected);
  }

  void compares_sets() {
    QCOMPARE(jaccard_similarity({"a", "b"}, {"b", "c"}), 1 / 3.0);
    QCOMPARE(jaccard_similarity({}, {}), 0.0);
  }
};

const AddTest<SpokenTextTest> add("spoken_text_test");
#include "spoken_text_test.moc"
