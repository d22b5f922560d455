#pragma once

#include <QTextEdit>
#include <vector>

// Finds a regular expression in a read-only text, marks what matches and goes from one match to the
// next. The marks stay on their text while more is written.
class TextSearch : public QObject {
  Q_OBJECT
 public:
  explicit TextSearch(QTextEdit* view);  // which owns it

  // Begins with the last match. The same search once more goes to the match before.
  void perform_search(const QString& query);
  void find_next() { step(1); }
  void find_previous() { step(-1); }
  void dis_highlight_matched_text();

 signals:
  void match_shown(int number, int matches);  // 0 of 0: there is none

 private:
  struct HighlightRange {
    int start;
    int end;
    bool operator==(const HighlightRange&) const = default;
  };

  void step(int by);
  void jump_to_match_index(int index);
  void mark_visible_matches();
  void follow_text(int from, int removed, int added);

  QTextEdit* const view_;
  std::vector<HighlightRange> high_light_cursors_;  // in their order
  int cur_match_index_ = 0;
  int searched_revision_ = 0;  // of the text
};
