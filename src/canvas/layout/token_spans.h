#pragma once

#include <QList>
#include <QString>
#include <algorithm>

// A part of a line and the text that stands there.
struct TokenSpan {
  int start;
  int end;
  QString text;

  bool operator==(const TokenSpan&) const = default;
};

// The tokens with the pictures in place of the text that they cover. Only the first picture that
// reaches into a token cuts it; a picture around a whole token takes it away.
QList<TokenSpan> split_token_spans_at_pictures(const QList<TokenSpan>& token_boundaries,
                                               const QList<TokenSpan>& pic_boundaries);

// How many elements at the front are the same in both.
template <typename List>
qsizetype common_prefix_length(const List& list1, const List& list2) {
  return std::ranges::mismatch(list1, list2).in1 - list1.begin();
}
