#include "run/console/console_text.h"

#include <QAbstractTextDocumentLayout>
#include <QFileInfo>
#include <QScrollBar>
#include <QTextBlock>
#include <cmath>

#include "base/background.h"
#include "run/console/console_links.h"

namespace {

using std::chrono_literals::operator""ms;

constexpr auto update_pause = 50ms;  // a full update takes up to half of it

// What can be laid out in one update.
constexpr qsizetype update_size = 64 * 1024;
constexpr int update_lines = 1000;
constexpr qsizetype line_size = 8 * 1024;  // longer ones are broken: they take ever longer

constexpr qsizetype waiting_size = 1024 * 1024;
constexpr int waiting_lines = 10'000;

constexpr int kept_lines = 10'000;
constexpr int kept_size = 1024 * 1024;

// Skips about half of what waits for as long as it is too much.
qsizetype skip_old_lines(QString& text) {
  qsizetype skipped = 0;
  while (text.size() > waiting_size || text.count('\n') > waiting_lines) {
    const qsizetype middle = text.size() / 2;
    const qsizetype line_end = text.indexOf('\n', middle);
    const qsizetype start = line_end == -1 ? middle : line_end + 1;
    skipped += QStringView(text).first(start).count('\n') + (line_end == -1);
    text.remove(0, start);
  }
  return skipped;
}

void set_link(const QTextBlock& line, int start, int length, const ConsoleLink& link) {
  QTextCursor cursor(line);
  cursor.setPosition(line.position() + start);
  cursor.setPosition(line.position() + start + length, QTextCursor::KeepAnchor);
  QTextCharFormat format;
  format.setAnchor(true);
  format.setAnchorHref(link_address(link));
  format.setForeground(QColor(note_color));
  format.setFontUnderline(true);
  cursor.setCharFormat(format);
}

}  // namespace

ConsoleText::ConsoleText(Language language) : language_(language) {
  setUndoRedoEnabled(false);
  setOpenLinks(false);
  document()->setDocumentMargin(0);  // the theme gives one that does not scroll
  connect(verticalScrollBar(), &QScrollBar::rangeChanged, this, &ConsoleText::follow_end);
  timer_.setInterval(update_pause);
  connect(&timer_, &QTimer::timeout, this, &ConsoleText::show_waiting);
}

void ConsoleText::write(const QString& text) {
  if (waiting_.isEmpty() || waiting_.last().note_color) waiting_ += Piece();
  Piece& piece = waiting_.last();
  append_printed(piece.text, text);
  piece.skipped_lines += skip_old_lines(piece.text);
  if (!timer_.isActive()) timer_.start();
}

void ConsoleText::write(const PrintedText& text) {
  write(text.beginning());
  if (text.missing_lines() == 0) return write(text.end());
  Piece& piece = waiting_.last();
  piece.skipped_lines += piece.text.count('\n') + text.missing_lines();
  piece.text.clear();
  write(text.end().mid(text.end().indexOf('\n') + 1));
}

void ConsoleText::write_lines(const QString& text, QRgb color) {
  Piece* last = waiting_.isEmpty() ? nullptr : &waiting_.last();
  if (last && last->note_color == color && last->text.size() < update_size)
    last->text += '\n' + text;
  else
    waiting_ += Piece{text, color};
  if (!timer_.isActive()) timer_.start();
}

void ConsoleText::clear_content() {
  waiting_.clear();
  clear();
}

void ConsoleText::show_end() {
  moveCursor(QTextCursor::End);
  verticalScrollBar()->setValue(verticalScrollBar()->maximum());
}

// Only whole rows, so that none is cut in half at the top.
void ConsoleText::resizeEvent(QResizeEvent* event) {
  const int row = int(std::ceil(QFontMetricsF(font()).lineSpacing()));
  const int room = viewport()->height() + viewportMargins().bottom();
  setViewportMargins(0, 0, 0, room % row);
  verticalScrollBar()->setSingleStep(row);
  QTextBrowser::resizeEvent(event);
}

// Whoever has not scrolled back stays at the end. It moves with each line, with the room that there
// is, and once more when a long text has been laid out.
void ConsoleText::follow_end() {
  QScrollBar* bar = verticalScrollBar();
  const int end = bar->maximum();
  if (bar->value() >= std::min(last_end_, end)) bar->setValue(end);
  last_end_ = end;
}

// Whoever has scrolled back keeps the same lines in sight.
void ConsoleText::show_waiting() {
  QScrollBar* bar = verticalScrollBar();
  const bool follows = bar->value() == bar->maximum();
  const QTextCursor top = cursorForPosition({});
  const int old_top = cursorRect(top).top();
  if (waiting_.isEmpty())
    timer_.stop();
  else
    keep_selection([this] { show_next_piece(); });
  drop_old_lines();
  bar->setValue(follows ? bar->maximum() : bar->value() + cursorRect(top).top() - old_top);
}

// What is marked up to the end would grow with each line.
void ConsoleText::keep_selection(const std::function<void()>& write_at_end) {
  QTextCursor cursor = textCursor();
  const int anchor = cursor.anchor();
  const int position = cursor.position();
  write_at_end();
  if (anchor == position || (cursor.anchor() == anchor && cursor.position() == position)) return;
  const int end = document()->characterCount() - 1;  // a line that starts anew may be shorter
  cursor.setPosition(std::min(anchor, end));
  cursor.setPosition(std::min(position, end), QTextCursor::KeepAnchor);
  setTextCursor(cursor);
}

void ConsoleText::show_next_piece() {
  Piece& piece = waiting_.first();
  if (piece.note_color) {
    add_note(piece.text, *piece.note_color);
    return waiting_.removeFirst();
  }
  if (piece.skipped_lines > 0) {
    const UiText skipped = ui_text("... %1 lines not shown ...", "... 有 %1 行未显示 ...");
    add_note(skipped.arg(QString::number(std::exchange(piece.skipped_lines, 0))).in(language_),
             muted_text_color);
  }
  for (qsizetype room = update_size; room > 0 && !piece.text.isEmpty();) {
    const QString text = take_update(piece);
    room -= text.endsWith('\n') ? update_size : 2 * text.size();  // long ones take longer
    add_output(text);
  }
  if (piece.text.isEmpty()) waiting_.removeFirst();
}

QString ConsoleText::take_update(Piece& piece) {
  const QStringView waiting = QStringView(piece.text).left(update_size);
  qsizetype size = 0;
  for (int line = 0; line < update_lines; ++line) {
    const qsizetype line_end = waiting.indexOf('\n', size);
    if (line_end == -1 || line_end - size > line_size) break;
    size = line_end + 1;
  }
  const QString text = waiting.left(size > 0 ? size : line_size).toString();
  piece.text.remove(0, text.size());
  return text;
}

void ConsoleText::add_note(const QString& text, QRgb color) {
  QTextCursor end(document());
  end.movePosition(QTextCursor::End);
  QTextCharFormat format;
  format.setForeground(QColor(color));
  end.insertText((end.atBlockStart() ? "" : "\n") + text + '\n', format);
}

void ConsoleText::add_output(const QString& text) {
  QTextCursor end(document());
  end.movePosition(QTextCursor::End);
  if (end.block().length() > line_size) end.insertBlock();
  const bool starts_anew = text.startsWith('\r');
  if (starts_anew) end.movePosition(QTextCursor::StartOfBlock, QTextCursor::KeepAnchor);
  const int line = end.blockNumber();
  const bool goes_on = !end.atBlockStart();
  end.beginEditBlock();  // or all would be laid out again for each link
  end.insertText(text.mid(starts_anew), {});
  const int unfinished_line = end.blockNumber();
  add_links(line + goes_on, unfinished_line);
  end.endEditBlock();
  if (goes_on && unfinished_line > line) {
    finish_layout();
    const QSignalBlocker blocker(document());  // for a search its first part would be new text
    add_links(line, line + 1);
  }
  link_paths();
}

void ConsoleText::add_links(int number, int end) {
  QTextBlock line = document()->findBlockByNumber(number);
  for (; number < end; ++number, line = line.next()) {
    const QString text = line.text();
    for (const LinkInLine& link : find_references(text))
      set_link(line, link.start, link.length, link.link);
    if (text.startsWith('/') && possible_paths_.size() < kept_lines)
      possible_paths_ += QTextCursor(line);
  }
}

// One question at a time, or a disk that does not answer would hold up all that is done in the
// background.
void ConsoleText::link_paths() {
  if (is_looking_for_paths_ || possible_paths_.isEmpty()) return;
  is_looking_for_paths_ = true;
  QStringList paths;
  for (const QTextCursor& line : possible_paths_) paths += line.block().text();
  const auto look = [paths]() mutable {
    for (QString& path : paths)
      if (!QFileInfo::exists(path)) path.clear();
    return paths;
  };
  const auto link = [this, lines = std::exchange(possible_paths_, {})](const QStringList& found) {
    finish_layout();
    const QSignalBlocker blocker(document());
    QTextCursor all(document());
    all.beginEditBlock();
    for (int i = 0; i < lines.size(); ++i)  // old lines may have gone
      if (const QTextBlock line = lines[i].block(); line.text() == found[i])
        set_link(line, 0, line.length() - 1, {found[i]});
    all.endEditBlock();
    is_looking_for_paths_ = false;
    link_paths();
  };
  in_background(this, look, link);
}

void ConsoleText::drop_old_lines() {
  QTextBlock first = document()->findBlockByNumber(document()->blockCount() - kept_lines);
  const int start = document()->characterCount() - kept_size;
  if (start > first.position()) first = document()->findBlock(start).next();
  if (first.position() <= 0) return;
  finish_layout();
  QTextCursor old(document());
  old.setPosition(first.position(), QTextCursor::KeepAnchor);
  old.removeSelectedText();
}

// A long text is laid out bit by bit. When a line changes before that has come to the end, Qt takes
// the rest for done, and it stays invisible.
void ConsoleText::finish_layout() const { document()->documentLayout()->documentSize(); }
