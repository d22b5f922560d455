#pragma once

#include <QTableWidget>

#include "base/result.h"
#include "browser/highlight_words.h"

// The keywords with their scores, which can be edited in place, and the colours of their marks.
class HighlightKeywordTable : public QTableWidget {
  Q_OBJECT
 public:
  explicit HighlightKeywordTable(Language language);

  // An error when a score is no integer. Of a keyword that stands there twice, the last score
  // holds.
  Result<ScoredKeywords> keywords() const;
  void set_keywords(const ScoredKeywords& keywords);

  // Both ask the user for the keyword and its score.
  void add_word();
  void edit_word(int row);

 private:
  void append(const QString& keyword, int score);
  Result<int> score(int row) const;
  void ask_for_score(const QPersistentModelIndex& word, const QString& keyword, int score);
  void color_swatches();

  const Language language_;
};
