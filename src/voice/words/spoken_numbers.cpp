#include "voice/words/spoken_numbers.h"

#include <algorithm>
#include <optional>

namespace {

const QString digit_words = "零一二三四五六七八九";

int digit_of(const QString& word) { return word.size() == 1 ? int(digit_words.indexOf(word)) : -1; }
bool is_ten(const QString& word) { return word == "十" || word == "式"; }

// What recognisers make of digits that are said in a hurry.
constexpr struct {
  const char* word;
  int digit;
} misheard_digits[] = {{"谁", 1}, {"事儿", 2}, {"除", 5}, {"切", 7}};

std::optional<int> number_of_one(const QString& word, bool digit_chooses) {
  if (digit_chooses && digit_of(word) > 0) return digit_of(word);
  if (word == "事儿") return 42;
  if (word == "灵儿") return 2;
  return {};
}

std::optional<int> number_of_two(const QString& first, const QString& second) {
  const int tens = first == "谁" ? 4 : is_ten(first) ? 1 : digit_of(first);
  if (tens < 0) return {};
  if (digit_of(second) >= 0) return 10 * tens + digit_of(second);
  if (is_ten(first)) return {};
  if (is_ten(second)) return 10 * tens;
  for (const auto& [word, digit] : misheard_digits)
    if (second == word) return 10 * tens + digit;
  return {};
}

std::optional<int> number_of_three(const QStringList& words) {
  const int first = digit_of(words[0]);
  const int last = digit_of(words[2]);
  if (first < 0 || last < 0) return {};
  if (is_ten(words[1])) return 10 * first + last;
  if (digit_of(words[1]) < 0) return {};
  return 100 * first + 10 * digit_of(words[1]) + last;
}

}  // namespace

bool is_number_word(const QString& word) {
  static const QStringList others{"十", "式", "第", "必", "谁", "事儿", "灵儿", "除", "切"};
  return digit_of(word) >= 0 || others.contains(word);
}

SpokenNumber read_spoken_number(const QStringList& words, bool digit_chooses) {
  std::optional<int> number;
  if (words.size() == 1) number = number_of_one(words[0], digit_chooses);
  if (words.size() == 2) {
    const int digit = digit_of(words[1]);
    if (words[0] == "第" && digit >= 0) return {SpokenNumber::First, digit};
    if (words[0] == "必" && digit > 0) return {SpokenNumber::Pick, digit};
    number = number_of_two(words[0], words[1]);
  }
  if (words.size() == 3) {
    if (words[1] == "必" && digit_of(words[0]) >= 0 && digit_of(words[2]) > 0)
      return {SpokenNumber::Pick, digit_of(words[2])};
    number = number_of_three(words);
  }
  return number ? SpokenNumber{SpokenNumber::Number, *number} : SpokenNumber();
}

int spoken_digit(const QString& text) {
  const QString digit = text.trimmed();
  return digit.size() == 1 ? std::max(digit[0].digitValue(), 0) : 0;
}
