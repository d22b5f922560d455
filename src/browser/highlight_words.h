#pragma once

#include <QStringList>
#include <utility>

// In the user's order: at the same place in a page the first one wins.
using ScoredKeywords = QList<std::pair<QString, int>>;

// The words that are marked in web pages.
struct HighlightWords {
  ScoredKeywords keywords;
  QStringList banned_keywords;        // a page with one of them scores 0
  QStringList confidential_keywords;  // made unreadable

  bool isEmpty() const {
    return keywords.isEmpty() && banned_keywords.isEmpty() && confidential_keywords.isEmpty();
  }
  bool operator==(const HighlightWords&) const = default;
};
