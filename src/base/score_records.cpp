/*
 * Turns index texts into words and back, and gathers the distinct texts of three-column records.
 * Each function builds a new value from its arguments and keeps no state.
 */
#include "base/score_records.h"

#include "base/python_text.h"

Result<QString> indices_to_words_text(const QString& indices_string,
                                      const QHash<qint64, QString>& reverse_map) {
  QStringList words;
  for (const QString& piece : split_words(indices_string)) {
    const std::optional<qint64> index = read_integer(piece);
    // One unreadable piece fails the whole text, while a readable index without an entry is only
    // skipped: with 1 mapped to "hi", "1 7" gives "hi".
    if (!index) return Error{ui_text("“%1” is no word number.", "“%1”不是单词编号。").arg(piece)};
    if (reverse_map.contains(*index)) words += reverse_map[*index];
  }
  return words.join(' ');
}

QString words_to_indices_text(const QString& words_string,
                              const QHash<QString, qint64>& word_to_index_map) {
  QStringList indices;
  for (const QString& word : split_words(words_string)) {
    if (word_to_index_map.contains(word)) indices += QString::number(word_to_index_map[word]);
  }
  return indices.join(' ');
}

std::array<QSet<QString>, 3> collect_column_sets(const QList<std::array<QString, 3>>& two_d_list) {
  std::array<QSet<QString>, 3> columns;
  for (const std::array<QString, 3>& record : two_d_list) {
    for (size_t i = 0; i < columns.size(); ++i) columns[i] += record[i];
  }
  return columns;
}
