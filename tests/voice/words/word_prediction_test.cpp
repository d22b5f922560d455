#include "voice/words/word_prediction.h"

#include "canvas/test_canvas.h"
#include "test_registry.h"
#include "voice/words/word_counts.h"

class WordPredictionTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    words_.count_words_in_file(nullptr,
                               "import sys\nsys.path\nsys.path\nself.name\nself.name\nself name\n"
                               "title = self\nf(name=name)\nprint(\"sea\")\nfoo_bar\nlen(x) and y\n"
                               "len(sea)\na, b\nimport sis\nimport sys\n");
    QTRY_VERIFY(!words_.counts().isEmpty());
  }

  void the_project_tells_which_word_was_meant() {
    QCOMPARE(get_next_right_word(words_, "import", "six", {"six", "sis", "sys"}), "sys");
    QCOMPARE(get_next_right_word(words_, "import", "sis", {"sis", "sys"}), "");  // it is there, too
    QCOMPARE(get_next_right_word(words_, "import", "sys", {"sys", "sis"}), "");
    QCOMPARE(get_next_right_word(words_, "sys", "self", {"self", "name"}), "");
    QCOMPARE(get_next_right_word(words_, "foo", "a", {"a", "bar", "bar"}), "bar");
    QCOMPARE(get_pre_right_word(words_, {"sis", "sys"}, "path"), "sys");
    QCOMPARE(get_pre_right_word(words_, {"f", "self"}, "name"), "f");  // it was heard
    QCOMPARE(get_pre_right_word(words_, {"main", "name"}, "name"), "");
    QCOMPARE(get_pre_right_word(words_, {}, "path"), "");
  }

  void offers_separators_that_the_project_writes() {
    const struct {
      const char* before;
      const char* word;
      QStringList separators;
    } rows[] = {
        {"x = self", "name", {".", " ", "_", "=", "("}},
        {"title", "self", {"=", " ", ".", "_", "("}},
        {"foo", "bar", {"_", " ", ".", "=", "("}},
        {"len", "sea", {"(", " ", ".", "_", "="}},
        {"[a", "b", {",", " ", ".", "_", "=", "("}},
        {"x", "and", {" ", ".", "_", "=", "("}},      // not ")"
        {"print", "sea", {" ", ".", "_", "=", "("}},  // nor a quote
        {"x1", "in", {" ", ".", "_", "=", "("}},
        {"self", "new", {".", " ", "_", "=", "("}},  // as before other words
        {"title", "new", {" ", ".", "_", "=", "("}},
        {"self", "is", {" ", ".", "_", "=", "("}},
        {"x = ", "self", {}},
        {"foo_", "bar", {}},
        {"self.", "name", {}},
        {"", "self", {}},
        {"title", "=", {}},
    };
    for (const auto& [before, word, separators] : rows)
      QCOMPARE(separators_before_word(words_, before, word), separators);
    QCOMPARE(separators_before_word(words_, "# self", "name", false).first(), " ");
    QCOMPARE(create_similar_list(","), QStringList({",", ";", ":", " ", ".", "_", "=", "("}));
    QCOMPARE(create_similar_list("->"), QStringList({"->", " ", ".", "_", "=", "("}));
  }

 private:
  ProjectWords words_;
};

const AddTest<WordPredictionTest> add("word_prediction_test");
#include "word_prediction_test.moc"
