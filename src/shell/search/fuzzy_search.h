#pragma once

#include <QStringMatcher>

#include "canvas/found_line.h"

class CanvasWidget;

// Words that a line has to hold, in any order and without regard to letter case.
class SearchWords {
 public:
  // Single blanks part the words, so two in a row have an empty one between them.
  explicit SearchWords(const QString& keyword);

  const QStringList& words() const { return words_; }
  // How many of the words stand in the text where they stood in the search. None when one is
  // missing.
  std::optional<int> order_score(QStringView text) const;

 private:
  QStringList words_;
  QList<QStringMatcher> matchers_;
  QList<qsizetype> first_places_;  // of the same word, in the search
};

struct SearchResults {
  QList<FoundLine> lines;  // the best ones
  int total_num_matched = 0;
};
constexpr int MAX_SHOWN_RESULTS = 1000;

// Lines with the highest scores come first, equal ones in the order of the canvases and their
// files.
SearchResults get_matched_results(const QList<CanvasWidget*>& canvases, const SearchWords& words);
