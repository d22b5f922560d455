#include "voice/words/letter_words.h"

#include "base/files.h"
#include "base/ordered_json.h"
#include "test_registry.h"

class LetterWordsTest : public QObject {
  Q_OBJECT
 private slots:
  void words_stand_in_columns_by_their_length() {
    const QStringList many = QString("aaaa ").repeated(13).split(' ', Qt::SkipEmptyParts);
    const struct {
      QString letters;
      QStringList suggestions;
      QList<QStringList> grouped;
    } rows[] = {
        {"x", {}, {}},
        {"t", {"to", "at", "tea"}, {{"d", "z"}, {"to", "at"}, {"tea"}}},
        {"pr",
         {"projection", "print", "properties", "pr"},
         {{"pr"}, {"print"}, {"projection", "properties"}}},
        {"aa", many, {many.first(7), many.first(6)}},
    };
    for (const auto& [letters, suggestions, grouped] : rows)
      QCOMPARE(group_letter_words(letters, suggestions, {}).grouped, grouped);
  }

  void the_project_tells_which_words_are_frequent() {
    const QHash<QString, int> counts = {{"print", 5}, {"private", 4}, {"prop", 2}, {"prior", 1}};
    const LetterGroups groups =
        group_letter_words("pr", {"prop", "private", "press", "print", "prior"}, counts);
    QCOMPARE(groups.high_frequency_words, QStringList({"print", "private"}));
    QCOMPARE(groups.not_used_words, QStringList("press"));
    QCOMPARE(group_letter_words("pr", {"prior", "prop"}, counts).high_frequency_words,
             QStringList("prop"));
    QCOMPARE(group_letter_words("pr", {"prior", "press"}, counts).high_frequency_words,
             QStringList());
  }

  void suggests_words_of_the_project_first() {
    const QHash<QString, int> counts = {{"draw", 2}, {"drop", 5},       {"Dry", 2},
                                        {"sea", 9},  {"draughtier", 1}, {"dr", 7}};
    const QStringList english = {"dream", "drop", "sea", "drive"};
    const struct {
      const char* letters;
      QStringList words;
    } rows[] = {
        {"dr", {"Dr", "DR", "drop", "Dry", "draughtier", "dream", "drive"}},
        {"d", {"D", "dr", "drop", "Dry"}},
        {"Dr", {"DR"}},
        {"d1", {}},
    };
    for (const auto& [letters, words] : rows)
      QCOMPARE(get_suggestions(letters, counts, english, {"draw"}), words);
  }

  void files_words_by_their_first_letter() {
    LetterWordsDict dict;
    const std::pair<const char*, const char*> rows[] = {
        {"sea", "s"},          {"stone", "s"},      {"sand", "s"},        {"old_salt", "s"},
        {"seashell", "slong"}, {"shells", "slong"}, {"surfing", "slong"}, {"App", "A"},
        {"1st", ""},           {"sea_", ""}};
    for (const auto& [word, key] : rows) QCOMPARE(add_to_letter_words_dict(dict, word), key);
    QCOMPARE(dict["s"].grouped, QList<QStringList>({{"stone"}, {"sand", "salt"}, {"sea"}}));
    QCOMPARE(dict["slong"].grouped, QList<QStringList>({{"shells"}, {"surfing"}, {"seashell"}}));
    for (const char* word : {"sand", "App", "surfing", "never"})
      del_letter_word_in_file(dict, word);
    QCOMPARE(dict["s"].grouped, QList<QStringList>({{"stone"}, {"salt"}, {"sea"}}));
    QCOMPARE(dict["slong"].grouped, QList<QStringList>({{"shells"}, {}, {"seashell"}}));
    QCOMPARE(dict["A"].grouped, QList<QStringList>({{}}));
    QCOMPARE(add_to_letter_words_dict(dict, "ship"), "s");
    QCOMPARE(dict["s"].grouped[1], QStringList({"salt", "ship"}));
  }

  void writes_the_words_of_all_letters() {
    const QTemporaryDir folder;
    const QString path = folder.filePath("letter_words_dict.txt");
    QVERIFY(create_letter_words_for_all(path, {{"sea", 3}, {"seashell", 1}}, {}));
    const Json written = *parse_json(*read_file(path));
    QCOMPARE(written.to_object().size(), 56);
    QCOMPARE(json_text(written["s"]), "[[[\"S\"], [\"sea\"]], [\"sea\"], [\"S\"]]");
    QCOMPARE(json_text(written["slong"]), "[[[\"seashell\"]], [], []]");
  }

  void letters_go_on_in_the_last_line() {
    QStringList lines;
    for (const char* letters : {"a", "b\n", "c\nd\ne"}) add_letters_into_line_list(lines, letters);
    QCOMPARE(lines, QStringList({"ab", "c", "d", "e"}));
  }
};

const AddTest<LetterWordsTest> add("letter_words_test");
#include "letter_words_test.moc"
