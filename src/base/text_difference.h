#pragma once

#include <QStringView>
#include <algorithm>

// The part in which two texts differ, between what they have in common at both ends.
struct TextDifference {
  qsizetype start;
  qsizetype old_end;
  qsizetype new_end;
};

inline TextDifference difference_of(QStringView old_text, QStringView new_text) {
  const auto [old_start, new_start] =
      std::mismatch(old_text.begin(), old_text.end(), new_text.begin(), new_text.end());
  const auto [old_end, new_end] =
      std::mismatch(old_text.rbegin(), std::make_reverse_iterator(old_start), new_text.rbegin(),
                    std::make_reverse_iterator(new_start));
  return {old_start - old_text.begin(), old_end.base() - old_text.begin(),
          new_end.base() - new_text.begin()};
}
