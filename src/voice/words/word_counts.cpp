#include "voice/words/word_counts.h"

#include <QPointer>
#include <numeric>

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
  constexpr int usual_length = 8;  // of a word with what follows it
  pairs_.reserve(size_t(text.size() / usual_length));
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
  for (const auto& [word, number] : numbers.asKeyValueRange()) numbers_[word.toString()] = number;
  counts_ = numbers_;  // which have their words in common
  for (int& number : counts_) number = counts[number];
  group_pairs(counts.size());
}

// In one walk, and their order in the file stays.
void WordCounter::group_pairs(size_t word_count) {
  first_pairs_.resize(word_count + 1);
  for (const Pair& pair : pairs_) ++first_pairs_[pair.word + 1];
  std::partial_sum(first_pairs_.begin(), first_pairs_.end(), first_pairs_.begin());
  std::vector<int> places = first_pairs_;
  std::vector<Pair> grouped(pairs_.size());
  for (const Pair& pair : pairs_) grouped[places[pair.word]++] = pair;
  pairs_ = std::move(grouped);
}

template <typename Use>
void WordCounter::for_each_pair(const QString& word, const QString& next, const Use& use) const {
  const int number = numbers_.value(word);
  const int next_number = numbers_.value(next);
  for (int i = first_pairs_[number]; i < first_pairs_[number + 1]; ++i)
    if (next.isEmpty() || pairs_[i].next == next_number) use(pairs_[i]);
}

int WordCounter::count(const QString& word, const QString& next) const {
  int count = 0;
  for_each_pair(word, next, [&count](const Pair&) { ++count; });
  return count;
}

WordCounts WordCounter::separators(const QString& word, const QString& next) const {
  WordCounts counts;
  for_each_pair(word, next, [&counts](const Pair& pair) {
    if (pair.separator[0]) add_count(counts, QString::fromUtf16(pair.separator), 1);
  });
  return counts;
}

void ProjectWords::count_words_in_file(CanvasScene* scene, const QString& text) {
  in_background(
      this, [text] { return WordCounter(text); },
      [this, scene = QPointer(scene)](WordCounter words) {
        if (scene) scene->words().project_words_counter = words.counts();
        files_[scene ? scene->pyfile_path : QString()] = std::move(words);
        all_files_words_counter_.clear();
      },
      computing_threads());
}

const QHash<QString, int>& ProjectWords::counts() const {
  if (all_files_words_counter_.isEmpty())
    for (const WordCounter& file : files_)
      for (const auto& [word, count] : file.counts().asKeyValueRange())
        all_files_words_counter_[word] += count;
  return all_files_words_counter_;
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
