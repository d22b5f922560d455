#pragma once

#include <QList>
#include <QString>

// The last ten texts of a field, each with the place of its cursor, and which of them is shown.
class TextHistory {
 public:
  struct Snapshot {
    QString text;
    int cursor = 0;
  };
  explicit TextHistory(const QString& first_text = {}) : history_{{first_text}} {}

  // Puts a new text behind the one that is shown. What had been taken back is forgotten.
  void add_history(const Snapshot& now) {
    if (now.text == history_[history_index_].text) return;
    history_.resize(history_index_ + 1);
    history_ += now;
    while (history_.size() > 10) history_.removeFirst();
    history_index_ = history_.size() - 1;
  }

  // Leaves the text that is shown, and undo() gives this one next.
  void add_before(const Snapshot& text) { history_.insert(history_index_++, text); }

  bool can_undo() const { return history_index_ > 0; }
  bool can_redo() const { return history_index_ < history_.size() - 1; }
  // The text to show now.
  const Snapshot& undo() { return history_[can_undo() ? --history_index_ : history_index_]; }
  const Snapshot& redo() { return history_[can_redo() ? ++history_index_ : history_index_]; }

 private:
  QList<Snapshot> history_;
  qsizetype history_index_ = 0;
};
