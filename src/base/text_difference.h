#pragma once

#include <QStringList>
#include <algorithm>

// The part in which two texts or lists differ, between what they have in common at both ends.
struct TextDifference {
  qsizetype start;
  qsizetype old_end;
  qsizetype new_end;
};

template <typename Sequence>
TextDifference difference_of_sequences(const Sequence& old_one, const Sequence& new_one) {
  const auto [old_start, new_start] =
      std::mismatch(old_one.begin(), old_one.end(), new_one.begin(), new_one.end());
  const auto [old_end, new_end] =
      std::mismatch(old_one.rbegin(), std::make_reverse_iterator(old_start), new_one.rbegin(),
                    std::make_reverse_iterator(new_start));
  return {old_start - old_one.begin(), old_end.base() - old_one.begin(),
          new_end.base() - new_one.begin()};
}

inline TextDifference difference_of(QStringView old_text, QStringView new_text) {
  return difference_of_sequences(old_text, new_text);
}
