#include "run/console/text_search.h"

#include <QRegularExpression>
#include <QScrollBar>
#include <algorithm>

constexpr int most_marks = 500;

TextSearch::TextSearch(QTextEdit* view) : QObject(view), view_(view) {
  connect(view->document(), &QTextDocument::contentsChange, this, &TextSearch::follow_text);
  for (const QScrollBar* bar : {view->verticalScrollBar(), view->horizontalScrollBar()}) {
    connect(bar, &QScrollBar::valueChanged, this, &TextSearch::mark_visible_matches);
    connect(bar, &QScrollBar::rangeChanged, this, &TextSearch::mark_visible_matches);
  }
}

void TextSearch::perform_search(const QString& query) {
  if (query.isEmpty()) return;
  const QRegularExpression expression(query, QRegularExpression::CaseInsensitiveOption);
  std::vector<HighlightRange> found;
  if (expression.isValid()) {
    for (const auto& match : expression.globalMatch(view_->toPlainText()))
      found.push_back({int(match.capturedStart()), int(match.capturedEnd())});
  }
  const int revision = view_->document()->revision();
  const bool is_repeated = std::exchange(searched_revision_, revision) == revision &&
                           found == high_light_cursors_ && !found.empty();
  if (is_repeated) return find_previous();
  high_light_cursors_ = std::move(found);
  if (!high_light_cursors_.empty()) return jump_to_match_index(int(high_light_cursors_.size()) - 1);
  mark_visible_matches();
  emit match_shown(0, 0);
}

void TextSearch::dis_highlight_matched_text() {
  high_light_cursors_.clear();
  mark_visible_matches();
}

void TextSearch::step(int by) {
  const int count = int(high_light_cursors_.size());
  if (count > 0) jump_to_match_index((cur_match_index_ + by + count) % count);
}

void TextSearch::jump_to_match_index(int index) {
  cur_match_index_ = index;
  QTextCursor cursor = view_->textCursor();
  cursor.setPosition(high_light_cursors_[index].start);
  view_->setTextCursor(cursor);
  mark_visible_matches();
  emit match_shown(index + 1, int(high_light_cursors_.size()));
}

// Every mark takes time whenever the view is painted, many in one line most of all.
void TextSearch::mark_visible_matches() {
  // While a text goes, the scroll bar tells of it before follow_text() does.
  const int text_end = view_->document()->characterCount() - 1;
  if (high_light_cursors_.empty() || high_light_cursors_.back().end > text_end)
    return view_->setExtraSelections({});
  QList<QTextEdit::ExtraSelection> marks;
  const auto mark = [&](const HighlightRange& match) -> QTextCharFormat& {
    QTextCursor cursor(view_->document());
    cursor.setPosition(match.start);
    cursor.setPosition(match.end, QTextCursor::KeepAnchor);
    marks += {cursor, {}};
    marks.last().format.setBackground(QColor("#4FaFa8"));
    marks.last().format.setForeground(Qt::white);
    return marks.last().format;
  };
  const QRect room = view_->viewport()->rect();
  const int first = view_->cursorForPosition(room.topLeft()).position();
  const int last = view_->cursorForPosition(room.bottomRight()).position();
  auto match = std::ranges::lower_bound(high_light_cursors_, first, {}, &HighlightRange::end);
  while (match != high_light_cursors_.end() && match->start <= last && marks.size() < most_marks)
    mark(*match++);
  mark(high_light_cursors_[cur_match_index_]).setForeground(QColor("red"));
  view_->setExtraSelections(marks);
}

void TextSearch::follow_text(int from, int removed, int added) {
  if (high_light_cursors_.empty() || high_light_cursors_.back().end <= from) return;
  const auto gone = std::erase_if(high_light_cursors_, [&](const HighlightRange& match) {
    return match.end > from && match.start < from + removed;
  });
  for (HighlightRange& match : high_light_cursors_) {
    if (match.start < from) continue;
    match.start += added - removed;
    match.end += added - removed;
  }
  cur_match_index_ = std::max(cur_match_index_ - int(gone), 0);  // old lines go at the top
}
