#pragma once

#include <QStringList>
#include <utility>

// The words that are marked in web pages.
struct HighlightWords {
  // Each with its score, in the user's order: at the same place the first one wins.
  QList<std::pair<QString, int>> keywords;
  QStringList banned_keywords;        // a page with one of them scores 0
  QStringList confidential_keywords;  // made unreadable

  bool isEmpty() const {
    return keywords.isEmpty() && banned_keywords.isEmpty() && confidential_keywords.isEmpty();
  }
  bool operator==(const HighlightWords&) const = default;
};
