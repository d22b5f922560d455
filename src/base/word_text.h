#pragma once

#include <QMap>
#include <QString>
#include <QStringList>
#include <optional>
#include <tuple>
#include <utility>

#include "base/list_tools.h"
#include "base/result.h"

// Small questions and changes on words, texts and lists of words. Lengths and positions count
// characters.

// Whether a word is nothing but ASCII punctuation; an empty one is not.
bool is_punctuation_only(QStringView word);
bool contains_cjk_ideograph(QStringView text);
// One step on from hello to Hello to HELLO and back to hello.
Result<QString> cycle_word_case(const QString& word);
// Without "x " at the start and " x" at the end, where x is any single letter.
QString strip_lone_latin_edge_letters(QString text);
// The characters at these positions as one text, or a message when there is none.
QString chars_at_indices(const QString& s, const QList<qsizetype>& indices);
// Cuts a text into pieces of this length, named text_find_0, text_find_1 and so on.
Result<QList<std::pair<QString, QString>>> split_text_into_numbered_chunks(const QString& text,
                                                                           qsizetype max_length);
// The text in the first brackets after "label:".
std::optional<QString> bracketed_text_after_label(const QString& text, const QString& label);
// The last two fields that "@" separates, and the words before them.
Result<std::tuple<QStringList, QString, QString>> split_words_and_at_fields(const QString& string);

// Width and number of the blanks and tabs at the start of a line; a tab is 4 wide.
std::pair<int, int> leading_indent_width(QStringView line);

// How many words of both texts are in the list, a repeated word each time.
qsizetype count_known_words(const QString& text_en, const QString& text_cn,
                            const QStringList& element_dict_key_list);

// Up to 5 characters, and more.
std::pair<QStringList, QStringList> split_short_and_long_words(const QStringList& words);
// The shorter half and the longer half, each sorted by length.
std::pair<QStringList, QStringList> split_words_into_length_halves(QStringList words);
QMap<qsizetype, QStringList> group_words_by_length(const QStringList& words);
QStringList shortest_words(const QStringList& words);
// Longest first, without those that a longer one contains.
QStringList drop_contained_strings(QStringList str_list);

// Words with how often they were used, in the order in which they came up.
using WordCounts = QList<std::pair<QString, int>>;
// The most used words that begin with `to_complete`, which has to be in lower case.
QStringList top_completions_by_count(const QString& to_complete, const WordCounts& counter,
                                     qsizetype top_n = 10);
// Sorts each list by the counts, highest first. A word without a count has 0.
QList<std::pair<QString, QStringList>> sort_similar_words_by_count(
    QList<std::pair<QString, QStringList>> similar_dict, const QHash<QString, int>& counter);

// Joins neighbouring texts whose flag is false.
QList<std::pair<QString, bool>> merge_unflagged_runs(
    const QList<std::pair<QString, bool>>& main_list);

// How well a record fits what was said: 1 for each known word, 0.5 for each text that fits. The
// record has five fields, each of them a text or a list of texts.
template <typename Record>
double score_record_match(const Record& listA, const QStringList& text_en_split,
                          const QStringList& text_cn_split, const QString& text_long,
                          const QString& text_short,
                          const std::optional<std::pair<QString, QString>>& partial1_store) {
  const auto& [partial_first, partial_second, long_text, short_text, words] = listA;
  int halves = short_text.contains(text_short) + long_text.contains(text_long);
  if (partial1_store) {
    halves += partial_first.contains(partial1_store->first) +
              partial_second.contains(partial1_store->second);
  }
  return count_shared_elements(text_en_split + text_cn_split, words) + 0.5 * halves;
}
