#pragma once

#include <QStringList>

// What the vocabularies of a recogniser hold, made from words that were collected elsewhere.

// Words that are said in every file, such as those for signs, keywords and commands.
QStringList hot_words();

// Said often: words for signs, then `add_new_words` without digits; of both what is English.
QStringList create_short_words(const QStringList& add_new_words, const QStringList& english_words);
// Said rarely.
QStringList create_check_words(const QStringList& add_new_words_rare,
                               const QStringList& add_new_words);
// Said after the word "by" or "die", which comes first. Without `hot_word_list` and what sounds
// like that word.
QStringList create_by_words(const QStringList& add_words, const QStringList& hot_word_list);
QStringList create_die_words(const QStringList& add_words, const QStringList& hot_word_list);

struct CommonWords {
  QStringList words;
  QStringList hot_word_list;  // hot_words() and those that are not similar to one in `stored`
};
CommonWords create_common_words(const QStringList& add_list, const QStringList& stored);
