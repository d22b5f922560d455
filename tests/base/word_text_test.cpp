#include "base/word_text.h"

#include "test_registry.h"

class WordTextTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_punctuation_and_chinese_from_words() {
    const struct {
      QString text;
      bool punctuation, chinese;
    } cases[] = {{"!\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~", true, false},
                 {"a,", false, false},
                 {"1", false, false},
                 {", ", false, false},
                 {"", false, false},
                 {"？。", false, false},
                 {"print 一", false, true},
                 {"\u9fff", false, true},
                 {"\u4dff\ua000", false, false}};
    for (const auto& [text, punctuation, chinese] : cases) {
      QCOMPARE(is_punctuation_only(text), punctuation);
      QCOMPARE(contains_cjk_ideograph(text), chinese);
    }
  }

  void case_goes_round() {
    const QStringList steps[] = {{"hello", "Hello", "HELLO", "hello"},
                                 {"1abc", "1ABC", "1abc"},
                                 {"变量", "变量"},
                                 {"\U00010428x", "\U00010400x", "\U00010400X"}};
    for (const QStringList& words : steps) {
      for (qsizetype i = 1; i < words.size(); ++i)
        QCOMPARE(cycle_word_case(words[i - 1]).value_or("failed"), words[i]);
    }
    QVERIFY(!cycle_word_case(""));
  }

  void single_letters_at_the_edges_go() {
    const QList<std::pair<QString, QString>> cases = {
        {"x hello y", "hello"}, {"a b", "b"},           {"ab c", "ab"},  {"a", "a"}, {" a", ""},
        {"a\tb c", "a\tb"},     {"word x\n", "word\n"}, {"é ab", "é ab"}};
    for (const auto& [text, left] : cases) QCOMPARE(strip_lone_latin_edge_letters(text), left);
  }

  void positions_and_lengths_count_characters() {
    QCOMPARE(chars_at_indices("h😀llo", {1, 4, 4, -1, 5}), "😀oo");
    QCOMPARE(chars_at_indices("hello", {9}), "没有有效索引或索引超出范围");
    using Chunks = QList<std::pair<QString, QString>>;
    QCOMPARE(split_text_into_numbered_chunks("ab😀defg", 3).value_or({}),
             (Chunks{{"text_find_0", "ab😀"}, {"text_find_1", "def"}, {"text_find_2", "g"}}));
    QCOMPARE(split_text_into_numbered_chunks("abc", -1).value_or({{"", ""}}), Chunks());
    QVERIFY(!split_text_into_numbered_chunks("abc", 0));
  }

  void reads_labelled_and_separated_fields() {
    const std::pair<QString, std::optional<QString>> labelled[] = {
        {"name: [ a, b ] name: [c]", "a, b"},
        {"[x] name: is [y]", "y"},
        {"names: [a]", {}},
        {"[a] name:", {}},
        {"name: ] [a", {}}};
    for (const auto& [text, found] : labelled)
      QCOMPARE(bracketed_text_after_label(text, "name"), found);

    using Fields = std::tuple<QStringList, QString, QString>;
    const std::pair<QString, Fields> separated[] = {{"one  two@x@y", {{"one", "two"}, "x", "y"}},
                                                    {"a@b@c@d", {{"a@b"}, "c", "d"}},
                                                    {" x@", {{}, " x", ""}}};
    for (const auto& [text, fields] : separated)
      QVERIFY2(split_words_and_at_fields(text).value_or({}) == fields, qPrintable(text));
    QVERIFY(!split_words_and_at_fields("one two"));
  }

  void measures_indentation() {
    const std::pair<QString, std::pair<int, int>> cases[] = {
        {"\t  x\t", {6, 3}}, {"    ", {4, 4}}, {"x ", {0, 0}}, {"", {0, 0}}};
    for (const auto& [line, indent] : cases) QCOMPARE(leading_indent_width(line), indent);
  }

  void sorts_words_by_length() {
    using Parts = std::pair<QStringList, QStringList>;
    QCOMPARE(split_short_and_long_words({"hello", "world!", "a", "😀😀😀😀😀", "abcdef"}),
             Parts({"hello", "a", "😀😀😀😀😀"}, {"world!", "abcdef"}));
    QCOMPARE(split_words_into_length_halves({"delta", "a", "ccc", "bb", "eeeeee"}),
             Parts({"a", "bb"}, {"ccc", "delta", "eeeeee"}));
    QCOMPARE(split_words_into_length_halves({"xx", "yy", "z"}), Parts({"z"}, {"xx", "yy"}));
    QCOMPARE(split_words_into_length_halves({"x"}), Parts({"x"}, {}));
    QCOMPARE(group_words_by_length({"ccc", "a", "bb", "d"}),
             (QMap<qsizetype, QStringList>{{1, {"a", "d"}}, {2, {"bb"}}, {3, {"ccc"}}}));
    QCOMPARE(shortest_words({"ab", "c", "de", "f", "c"}), (QStringList{"c", "f", "c"}));
    QCOMPARE(shortest_words({}), QStringList());
    QCOMPARE(drop_contained_strings({"ab", "abc", "b", "xyz", "abc", ""}),
             (QStringList{"abc", "xyz"}));
    QCOMPARE(drop_contained_strings({"", ""}), QStringList(""));
  }

  void sorts_words_by_use() {
    const WordCounts counter = {{"print", 5}, {"Property", 9}, {"pass", 7}, {"prefix", 5}};
    QCOMPARE(top_completions_by_count("pr", counter), (QStringList{"Property", "print", "prefix"}));
    QCOMPARE(top_completions_by_count("pr", counter, 1), QStringList("Property"));
    QCOMPARE(top_completions_by_count("Pr", counter), QStringList());
    const QList<std::pair<QString, QStringList>> sorted = {{"b", {"y", "x", "z"}}, {"a", {"n"}}};
    QCOMPARE(sort_similar_words_by_count({{"b", {"x", "y", "z"}}, {"a", {"n"}}},
                                         {{"x", 1}, {"y", 5}, {"z", 1}}),
             sorted);
  }

  void joins_texts_between_flagged_ones() {
    using Entries = QList<std::pair<QString, bool>>;
    const std::pair<Entries, Entries> cases[] = {
        {{{"a", false}, {"b", false}, {"c", true}, {"d", false}},
         {{"ab", false}, {"c", true}, {"d", false}}},
        {{{"x", true}, {"", false}, {"", false}, {"y", true}}, {{"x", true}, {"y", true}}},
        {{{"", false}, {"a", false}}, {{"a", false}}}};
    for (const auto& [entries, merged] : cases) QCOMPARE(merge_unflagged_runs(entries), merged);
  }

  void scores_known_words_and_texts() {
    QCOMPARE(count_known_words("hello world hello", "你好 世界", {"hello", "世界"}), 3);
    const std::tuple record(QString("ab"), QString("cd"), QString("long text"), QString("short"),
                            QStringList{"hello", "世界"});
    QCOMPARE(score_record_match(record, {"hello", "bye"}, {"世界"}, "long text", "short",
                                std::pair(QString("a"), QString("c"))),
             4.0);
    QCOMPARE(score_record_match(record, {"hell"}, {}, "short", "long", {}), 0.0);
    const std::tuple texts(QString("ab"), QString("cd"), QString("long text"), QString("short"),
                           QString("hello"));
    QCOMPARE(
        score_record_match(texts, {"hell"}, {}, "", "or", std::pair(QString("b"), QString("x"))),
        2.5);
  }
};

const AddTest<WordTextTest> add("word_text_test");
#include "word_text_test.moc"
