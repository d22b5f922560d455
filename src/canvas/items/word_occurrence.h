#pragma once

#include <QString>
#include <optional>

// Where a word begins that stands the n-th time before the end of a text, counted from there. It
// may be a part of another word.
inline std::optional<int> nth_word_before_end(const QString& text, const QString& word, int n) {
  QList<int> starts;
  if (!word.isEmpty()) {
    for (int at = 0; (at = text.indexOf(word, at)) >= 0; at += word.size()) starts += at;
  }
  if (n < 1 || n > starts.size()) return {};
  return starts[starts.size() - n];
}
