#include "voice/words/letter_groups.h"

#include "base/word_text.h"

namespace {

constexpr qsizetype long_word = 10;
constexpr qsizetype high_column = 12;
constexpr qsizetype many_frequent = 10;

QStringList frequent_words(const QStringList& suggestions, const QHash<QString, int>& counts) {
  const auto count = [&counts](const QString& word) { return counts.value(word); };
  QStringList words = suggestions;
  std::ranges::stable_sort(words, std::ranges::greater(), count);
  qsizetype end = 0;
  for (int last = -1; end < words.size(); ++end) {
    const int now = count(words[end]);
    const bool is_rare = now < 2 || (now < 3 && end > 0);
    if (now != last && (is_rare || end > many_frequent)) break;  // equal ones stay together
    last = now;
  }
  return words.first(end);
}

}  // namespace

LetterGroups group_letter_words(const QString& letters, QStringList suggestions,
                                const QHash<QString, int>& counts) {
  static const QHash<QString, QStringList> sound_alikes = {
      {"t", {"d", "z"}}, {"b", {"d"}}, {"m", {"n"}}, {"a", {"z"}},
      {"g", {"j", "z"}}, {"h", {"a"}}, {"c", {"z"}}, {"j", {"z"}}};
  LetterGroups groups;
  groups.high_frequency_words = frequent_words(suggestions, counts);
  std::ranges::copy_if(suggestions, std::back_inserter(groups.not_used_words),
                       [&counts](const QString& word) { return !counts.contains(word); });

  suggestions += sound_alikes.value(letters);
  QStringList long_words;
  QList<QStringList> columns;
  for (const auto& [length, words] : group_words_by_length(suggestions).asKeyValueRange()) {
    if (length < long_word)
      columns += words;
    else
      long_words += words;
  }
  if (!long_words.isEmpty()) columns += long_words;
  for (const QStringList& words : columns) {
    const qsizetype half = words.size() < high_column ? words.size() : words.size() / 2 + 1;
    groups.grouped += words.first(half);
    if (half < words.size()) groups.grouped += words.sliced(half);
  }
  return groups;
}
