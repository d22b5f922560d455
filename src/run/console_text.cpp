#include "run/console_text.h"

#include <QRegularExpression>
#include <QScrollBar>
#include <QTextBlock>

#include "canvas/canvas_colors.h"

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

}  // namespace

ConsoleText::ConsoleText(Language language) : language_(language) {
  setUndoRedoEnabled(false);
  setOpenLinks(false);
  timer_.setInterval(update_pause);
  connect(&timer_, &QTimer::timeout, this, &ConsoleText::show_waiting);
}

void ConsoleText::write(const QString& text) {
  if (waiting_.isEmpty() || waiting_.last().is_note) waiting_ += Piece();
  Piece& piece = waiting_.last();
  piece.text += text;
  piece.skipped_lines += skip_old_lines(piece.text);
  if (!timer_.isActive()) timer_.start();
}

void ConsoleText::write_note(const QString& text) {
  waiting_ += Piece{text, true};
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

// Whoever has scrolled back keeps the same lines in sight. The others stay at the end, which also
// moves when there is less room: for the scroll bar that comes up, or in a smaller window.
void ConsoleText::show_waiting() {
  QScrollBar* bar = verticalScrollBar();
  const bool follows = bar->value() >= std::min(last_end_, bar->maximum());
  const QTextCursor top = cursorForPosition({});
  const int old_top = cursorRect(top).top();
  if (waiting_.isEmpty())
    timer_.stop();
  else
    show_next_piece();
  drop_old_lines();
  bar->setValue(follows ? bar->maximum() : bar->value() + cursorRect(top).top() - old_top);
  last_end_ = bar->maximum();
}

void ConsoleText::show_next_piece() {
  Piece& piece = waiting_.first();
  if (piece.is_note) {
    add_note(piece.text);
    return waiting_.removeFirst();
  }
  if (piece.skipped_lines > 0) {
    const UiText skipped = ui_text("... %1 lines not shown ...", "... 有 %1 行未显示 ...");
    add_note(skipped.arg(QString::number(std::exchange(piece.skipped_lines, 0))).in(language_));
  }
  const QString text = take_update(piece);
  add_output(text);
  if (text.isEmpty() && waiting_.size() == 1)
    timer_.stop();  // only more output tells what the rest means
  else if (text.isEmpty() || piece.text.isEmpty())
    waiting_.removeFirst();
}

// Leaves behind what only its next character decides: a line end, or a terminal's colours.
QString ConsoleText::take_update(Piece& piece) {
  static const QRegularExpression unfinished("(\r{1,2}|\x1b(\\[[0-9;?]*)?)\\z");
  const QStringView waiting = QStringView(piece.text).left(update_size);
  qsizetype size = 0;
  for (int line = 0; line < update_lines; ++line) {
    const qsizetype line_end = waiting.indexOf('\n', size);
    if (line_end == -1 || line_end - size > line_size) break;
    size = line_end + 1;
  }
  QString text = waiting.left(size > 0 ? size : line_size).toString();
  if (const auto match = unfinished.match(text); match.hasMatch())
    text.truncate(match.capturedStart());
  piece.text.remove(0, text.size());
  return text;
}

void ConsoleText::add_note(const QString& text) {
  QTextCursor end(document());
  end.movePosition(QTextCursor::End);
  QTextCharFormat format;
  format.setForeground(QColor(muted_text_color));
  end.insertText((end.atBlockStart() ? "" : "\n") + text + '\n', format);
}

void ConsoleText::add_output(QString text) {
  static const QRegularExpression colours("\x1b\\[[0-9;?]*[A-Za-z]");
  static const QRegularExpression line_end("\r+\n");
  static const QRegularExpression overwritten("[^\n]*\r");
  QTextCursor end(document());
  end.movePosition(QTextCursor::End);
  if (end.block().length() > line_size) end.insertBlock();
  text.replace(line_end, "\n").remove(colours);
  // After a carriage return alone the line starts anew, as progress bars have it.
  if (QStringView(text).left(text.indexOf('\n')).contains('\r'))
    end.movePosition(QTextCursor::StartOfBlock, QTextCursor::KeepAnchor);
  end.insertText(text.remove(overwritten), {});
}

void ConsoleText::drop_old_lines() {
  QTextBlock first = document()->findBlockByNumber(document()->blockCount() - kept_lines);
  const int start = document()->characterCount() - kept_size;
  if (start > first.position()) first = document()->findBlock(start).next();
  if (first.position() <= 0) return;
  QTextCursor old(document());
  old.setPosition(first.position(), QTextCursor::KeepAnchor);
  old.removeSelectedText();
}
