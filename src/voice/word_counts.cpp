#include "voice/word_counts.h"

#include <QPointer>

#include "base/background.h"
#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/search/scene_words.h"

namespace {

bool is_ascii_letter(QChar character) {
  const char16_t small = character.unicode() | 0x20;
  return small >= 'a' && small <= 'z';
}

bool is_ascii_digit(QChar character) { return character >= '0' && character <= '9'; }

// Empty when it says nothing about the words beside it.
QStringView separator_in(QStringView text) {
  while (!text.isEmpty() && is_python_space(text.front())) text = text.sliced(1);
  while (!text.isEmpty() && is_python_space(text.back())) text.chop(1);
  if (text.isEmpty()) return u" ";
  const bool is_short = character_count(text) <= 3;
  return is_short && std::none_of(text.begin(), text.end(), is_ascii_digit) ? text : QStringView();
}

void add_count(WordCounts& counts, const QString& word, int count) {
  const auto known = std::ranges::find(counts, word, &WordCounts::value_type::first);
  if (known == counts.end())
    counts += {word, count};
  else
    known->second += count;
}

}  // namespace

WordCounter::WordCounter(const QString& text) {
  QHash<QStringView, int> numbers;  // from 1; no word is copied before all are counted
  std::vector<int> counts(1);
  QStringView last;  // the word before in the same line
  int last_number = 0;
  for (const QChar* place = text.begin(); place != text.end();) {
    if (!is_ascii_letter(*place)) {
      if (*place == '\n' || *place == '\r') last = {};
      ++place;
      continue;
    }
    const QStringView word(place, std::find_if_not(place, text.end(), is_ascii_letter));
    int& number = numbers[word];
    if (number == 0) {
      number = int(counts.size());
      counts.push_back(0);
    }
    ++counts[number];
    if (!last.isEmpty()) {
      Pair& pair = pairs_.emplace_back(Pair{last_number, number, {}});
      const QStringView separator = separator_in({last.end(), word.begin()});
      std::copy_n(separator.utf16(), separator.size(), pair.separator);
    }
    last = word;
    last_number = number;
    place = word.end();
  }
  for (const auto& [word, number] : numbers.asKeyValueRange()) {
    numbers_[word.toString()] = number;
    counts_[word.toString()] = counts[number];
  }
  std::ranges::stable_sort(pairs_, {}, &Pair::words);
}

std::span<const WordCounter::Pair> WordCounter::pairs_of(const QString& word,
                                                         const QString& next) const {
  const int number = numbers_.value(word);
  if (next.isEmpty()) return std::ranges::equal_range(pairs_, number, {}, &Pair::word);
  const std::pair words(number, numbers_.value(next));
  return std::ranges::equal_range(pairs_, words, {}, &Pair::words);
}

int WordCounter::count(const QString& word, const QString& next) const {
  return int(pairs_of(word, next).size());
}

WordCounts WordCounter::separators(const QString& word, const QString& next) const {
  WordCounts counts;
  for (const Pair& pair : pairs_of(word, next))
    if (pair.separator[0]) add_count(counts, QString::fromUtf16(pair.separator), 1);
  return counts;
}

void ProjectWords::count_words_in_file(CanvasScene* scene, const QString& text) {
  in_background(
      this, [text] { return WordCounter(text); },
      [this, scene = QPointer(scene)](WordCounter words) {
        if (scene) scene->words().project_words_counter = words.counts();
        for (const auto& [word, count] : words.counts().asKeyValueRange())
          all_files_words_counter_[word] += count;
        files_ += std::move(words);
      },
      computing_threads());
}

int ProjectWords::count(const QString& word, const QString& next) const {
  int sum = 0;
  for (const WordCounter& file : files_) sum += file.count(word, next);
  return sum;
}

QStringList ProjectWords::most_common_word(const QString& pre_word, const QString& text) const {
  WordCounts counts;
  for (const WordCounter& file : files_)
    for (const auto& [separator, count] : file.separators(pre_word, text))
      add_count(counts, separator, count);
  return top_completions_by_count({}, counts, counts.size());
}
