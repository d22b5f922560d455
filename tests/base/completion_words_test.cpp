#include "base/completion_words.h"

#include "test_registry.h"

class CompletionWordsTest : public QObject {
  Q_OBJECT
 private slots:
  void finds_the_dotted_word_before_a_column() {
    const struct {
      QString line;
      qsizetype column;
      QString last;
      QStringList parts;
      qsizetype spaces;
    } cases[] = {{"x = os.pa", 9, "pa", {"os"}, 0},
                 {"x = os.path", 9, "pa", {"os"}, 0},
                 {"abc  ", 5, "abc", {}, 2},
                 {"foo(", 4, "", {}, 0},
                 {"foo( ", 5, "", {}, 1},
                 {"a.", 2, "", {"a"}, 0},
                 {"os..x", 5, "x", {"os", ""}, 0},
                 {"(.x", 3, "x", {}, 0},
                 {"..", 2, "", {""}, 0},
                 {"ab\t", 3, "", {}, 0},
                 {"abc", 0, "", {}, 0},
                 {"", 0, "", {}, 0},
                 {"a-b_$1", 6, "b_$1", {}, 0},
                 {"[😀变量", 5, "😀变量", {}, 0}};
    for (const auto& [line, column, last, parts, spaces] : cases) {
      const DottedWord word = split_words_at_punctuation(line, column);
      QCOMPARE(word.last, last);
      QCOMPARE(word.parts, parts);
      QCOMPARE(word.spaces, spaces);
    }
    for (const QChar separator : QString(" :()[]{}\t\n=+-*/%<>&|^!,;~@#`?\"'\\"))
      QCOMPARE(split_words_at_punctuation(QString("a%1b").arg(separator), 3).last, "b");
  }

  void offers_words_that_finish_the_fragment() {
    const struct {
      QString line;
      QStringList first, second, offered;
    } cases[] = {{"fo", {"foo", "fo", "Form"}, {"foo", "food"}, {"foo", "Form", "food"}},
                 {"x.fo ", {"foo", "bar", "foo"}, {"fort", "fort"}, {"foo", "foo", "fort", "fort"}},
                 {"Fo", {"Form", "foo"}, {"Food"}, {}},
                 {"fo.", {"foo"}, {"food"}, {}}};
    for (const auto& [line, first, second, offered] : cases)
      QCOMPARE(completion_prefix_at(line, line.size(), first, second), offered);
  }
};

const AddTest<CompletionWordsTest> add("completion_words_test");
#include "completion_words_test.moc"
