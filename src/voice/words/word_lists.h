#pragma once

#include <QHash>
#include <QStringList>

#include "base/result.h"

// The user's vocabularies, each a text file in the settings folder: a word in every line, or a few
// that belong together. A missing file is created empty.

// The lines without the white space around them; empty ones are left out.
Result<QStringList> load_word_lists(const QString& folder, const QString& name = "english");

// What of its entries to listen for: all but those that sound like the vocabulary's own name, and
// that name when none is left.
QStringList words_to_hear(const QString& name, const QStringList& entries);

// Deletes a word from a vocabulary and notes it in the file of those deleted.
Result<> update_words_file(const QString& folder, const QString& name, const QString& del_word);

// Adds words to a vocabulary or, without `append_flag`, puts them in the place of the old ones.
// Gives what the vocabulary holds now.
Result<QStringList> write_word_list_and_recreate_recognizer(const QString& folder,
                                                            const QString& file_name,
                                                            const QStringList& word_list2,
                                                            bool only_not_simily = true,
                                                            bool append_flag = true);

// Words that a recogniser could take for one another.
struct SimilarWords {
  QString stored;
  QString given;
  double score = 0;  // up to 1 for the same word

  bool operator==(const SimilarWords&) const = default;
};
// Appends words to a list. With `only_not_simily`, those that are similar to one in it are left out
// and returned.
QList<SimilarWords> merge_words(QStringList& word_list, const QStringList& word_list2,
                                bool only_not_simily = true);

// What the program knows of them from its start on.
struct WordLists {
  QStringList all_words_to_complete;
  QStringList deleted_words;                 // that are never offered again
  QStringList short_word_list;               // that the user says often
  QStringList check_word_list;               // and rarely
  QHash<QString, QStringList> similar_dict;  // what is heard instead of a word
  QString recognizer_install_path;
  QString recognizer_model_path;
};
// What cannot be read is empty.
WordLists load_all_word_lists(const QString& folder);
