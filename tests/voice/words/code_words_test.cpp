#include "voice/words/code_words.h"

#include "test_registry.h"

class CodeWordsTest : public QObject {
  Q_OBJECT
 private slots:
  void the_listener_hears_what_the_code_is_made_of() {
    QMap<QString, int> names = {{"safe_hours", 5}, {"parseHTMLFile", 4}, {"Boat", 3},
                                {"boat", 1},       {"MAX_SIZE", 2},      {"x", 9},
                                {"größe", 1},      {"utf8", 1}};
    const CodeWords words = code_words(names, {{"harbour", 2}}, {"tide", "数据"});
    for (const char* word : {"return", "tide", "数据", "safe", "hours", "parse", "html", "file",
                             "boat", "max", "size", "utf", "harbour"})
      QVERIFY2(words.to_hear.contains(word), word);
    QVERIFY(words.to_hear.indexOf("hours") < words.to_hear.indexOf("boat"));
    QVERIFY(!words.to_hear.contains("x") && !words.to_hear.contains("größe"));

    QCOMPARE(words.written.value("boat"), "Boat");
    QCOMPARE(words.written.value("max"), "MAX");
    QCOMPARE(words.written.value("true"), "True");
    QVERIFY(!words.written.contains("html") && !words.written.contains("hours"));
  }

  void the_most_used_words_are_those_that_are_kept() {
    QMap<QString, int> names;
    for (int i = 0; i < 1000; ++i)
      names[QString("word") + QChar('a' + i % 26) + QChar('a' + i / 26 % 26) + "x"] = i;
    QStringList own_words;
    for (int i = 0; i < 1000; ++i) own_words += QString("own") + QChar('a' + i % 26);
    const QStringList words = code_words(names, {}, own_words).to_hear;
    QCOMPARE(words.size(), 200);
    QVERIFY(words.contains(names.key(999)) && !words.contains(names.key(1)));
    QVERIFY(words.contains("ownz"));
  }
};

const AddTest<CodeWordsTest> add_code_words_test("code_words_test");

#include "code_words_test.moc"
