#pragma once

#include "base/result.h"
#include "voice/words/letter_groups.h"

// Words for whoever spells: those that could be meant by their first letters.

// At least one, and nothing else.
bool has_only_letters(const QString& text);

// The project's words that begin with `text`, most used first, then those of `english_words`, and
// `text` with capitals before them all. Without `deleted_words`.
QStringList get_suggestions(const QString& text, const QHash<QString, int>& project_words,
                            const QStringList& english_words, const QStringList& deleted_words);

// By the first letter, with "long" behind it for words of more than five characters.
using LetterWordsDict = QHash<QString, LetterGroups>;

// Only what stands behind the last "_" counts. Gives the key, or nothing for what begins with no
// letter.
QString add_to_letter_words_dict(LetterWordsDict& dict, const QString& word);
// Once, where it stands first.
void del_letter_word_in_file(LetterWordsDict& dict, const QString& del_file_word);

// Writes the words for every letter, and for "is" and "im", as JSON.
Result<> create_letter_words_for_all(const QString& letter_words_dict_file_path,
                                     const QHash<QString, int>& project_words,
                                     const QStringList& english_words);

// Goes on in the last line; each line break begins another one.
void add_letters_into_line_list(QStringList& completion_lines, const QString& letters);
