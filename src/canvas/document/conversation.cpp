/*
 * Tells the parts of a talk apart and wraps the prose in answers. talk_line_of() is a state
 * machine: the kind of the line above and the text of this one give its kind, so lines must be
 * read from the top down. break_prose() runs it over an answer and hands only prose to
 * break_line(), which measures in columns and takes the break places of the toolkit that
 * can_break() allows.
 */
#include "canvas/document/conversation.h"

#include <QRegularExpression>
#include <QTextBoundaryFinder>

#include "canvas/document/line_indentation.h"

const QString answer_head = "Ai answer:";
const QString question_head = "My question:";

namespace {

constexpr int tab_columns = 8;

QStringView without_leading(QChar sign, QStringView text) {
  while (text.startsWith(sign)) text = text.sliced(1);
  return text;
}

bool is_wide(char32_t c) {
  return (c >= 0x1100 && c <= 0x115f) || (c >= 0x2e80 && c <= 0xa4cf) ||
         (c >= 0xac00 && c <= 0xd7a3) || (c >= 0xf900 && c <= 0xfaff) ||
         (c >= 0xfe30 && c <= 0xfe6f) || (c >= 0xff00 && c <= 0xff60) ||
         (c >= 0xffe0 && c <= 0xffe6) || (c >= 0x1f300 && c <= 0x1faff) || c >= 0x20000;
}

int columns_of(QStringView text, int start) {
  int column = start;
  // Goes by code points, so that a surrogate pair counts once. Combining marks and format
  // characters take no column.
  for (const char32_t c : text.toUcs4()) {
    if (c == U'\t')
      column += tab_columns - column % tab_columns;
    else if (!QChar::isMark(c) && QChar::category(c) != QChar::Other_Format)
      column += is_wide(c) ? 2 : 1;
  }
  return column - start;
}

// Where a line may end. The toolkit also knows which signs may not begin one, but would cut paths
// and names at their hyphens.
bool can_break(QStringView text, qsizetype at) {
  const auto is_wide_at = [text](qsizetype index) {
    const QChar c = text[index];
    // Half of a surrogate pair can't be looked up by itself, so it counts as wide.
    return c.isSurrogate() || is_wide(c.unicode());
  };
  const bool is_behind_blank = text[at - 1] == u' ' || text[at - 1] == u'\t';
  return (is_behind_blank || is_wide_at(at - 1) || is_wide_at(at)) &&
         !text.sliced(at).startsWith(u"```");  // that would be a fence
}

// The toolkit wouldn't break a row of numbers anywhere.
QString with_letters_for_digits(QString text) {
  // One letter for one digit keeps the length, so the places found in this copy fit the real line.
  std::ranges::replace_if(
      text, [](QChar c) { return c.isDigit(); }, u'a');
  return text;
}

// Where the text of a list entry begins, or of any other line.
qsizetype text_start(const QString& line) {
  // In "  12. text" the text begins at 6. A number of four digits, as in "2024. ", is no mark, so
  // there it begins at 0.
  static const QRegularExpression mark("^\\s*(?:(?:[-*+\u2022]|\\d{1,3}[.)])\\s+)?");
  return mark.match(line).capturedLength();
}

QString break_line(const QString& line, int columns) {
  if (columns_of(line, 0) <= columns) return line;
  const qsizetype start = text_start(line);
  const int indent = columns_of(QStringView(line).first(start), 0);
  QString broken;
  qsizetype line_start = 0;
  qsizetype last_break = start;
  int column = indent;  // at the last break
  const auto add = [&](qsizetype end) {
    if (line_start > 0) broken += '\n' + QString(indent, ' ');
    broken += QStringView(line).sliced(line_start, end - line_start);
  };
  QTextBoundaryFinder places(QTextBoundaryFinder::Line, with_letters_for_digits(line));
  places.setPosition(start);
  for (qsizetype next = places.toNextBoundary(); next >= 0; next = places.toNextBoundary()) {
    if (next < line.size() && !can_break(line, next)) continue;
    const QStringView word = QStringView(line).sliced(last_break, next - last_break);
    // With 10 columns, "- aaa bbb ccc" has its text at 2. "bbb" ends at 9 and fits, "ccc" would
    // end at 13, so it goes to a second row, indented by 2. Blanks behind a word may stick out.
    // The first word never moves, and a word that is too long for any row stays whole.
    if (last_break > start && column + columns_of(word.trimmed(), column) > columns) {
      qsizetype end = last_break;
      while (line[end - 1] == u' ' || line[end - 1] == u'\t') --end;
      add(end);
      line_start = last_break;
      column = indent;
    }
    column += columns_of(word, column);
    last_break = next;
  }
  add(line.size());
  return broken;
}

}  // namespace

QStringView fence_language(QStringView line) {
  const QStringView named = without_leading(u'`', line.trimmed()).trimmed();
  const auto is_blank = [](QChar c) { return c.isSpace(); };
  return named.first(std::find_if(named.begin(), named.end(), is_blank) - named.begin());
}

TalkLine talk_line_of(QStringView line, TalkLine above) {
  const QStringView text = line.trimmed();
  // In a question only the answer head matters; fences and headings in it are still Question.
  if (above == TalkLine::None || above == TalkLine::Question)
    return text == answer_head ? TalkLine::AnswerHead : TalkLine::Question;
  if (text == question_head) return TalkLine::Question;  // also when the answer has broken off
  const bool begins_fence = text.startsWith(u"```");
  const QStringView rest = without_leading(u'`', text);
  // Only a line of three or more backticks and nothing else closes a fence, so "```python" within
  // code is still code.
  if (above == TalkLine::Fence || above == TalkLine::Code)
    return begins_fence && rest.isEmpty() ? TalkLine::FenceEnd : TalkLine::Code;
  if (above == TalkLine::OtherFence || above == TalkLine::OtherCode)
    return begins_fence && rest.isEmpty() ? TalkLine::FenceEnd : TalkLine::OtherCode;
  const bool is_heading = text.startsWith(u'#') && without_leading(u'#', text).startsWith(u' ');
  if (is_heading) return TalkLine::Heading;
  // Backticks further on in the line, as in "```x```", mean code within prose, not a fence.
  if (!begins_fence || rest.contains(u'`')) return TalkLine::Answer;
  const QStringView language = fence_language(text);
  // A fence without a language counts as Python.
  const bool is_python = language.isEmpty() || language.startsWith(u"py", Qt::CaseInsensitive);
  return is_python ? TalkLine::Fence : TalkLine::OtherFence;
}

QString break_prose(const QString& answer, int columns) {
  QStringList lines = answer.split('\n');
  TalkLine talk_line = TalkLine::AnswerHead;
  bool is_in_list = false;
  for (QString& line : lines) {
    talk_line = talk_line_of(line, talk_line);
    const bool is_heading = talk_line == TalkLine::Heading;
    // Blank lines leave is_in_list as it is, since a list goes on behind them. Headings must get
    // past here because they end a list.
    if ((talk_line != TalkLine::Answer && !is_heading) || line.trimmed().isEmpty()) continue;
    const int indent = indent_width(line);
    const bool is_entry = text_start(line) > indentation_length(line);
    is_in_list = is_entry || (is_in_list && indent > 0);
    // Four columns of indentation mean code in Markdown, but not in a list: "    more" is wrapped
    // below "- a" and left alone below plain text.
    const bool is_code = indent >= 4 && !is_in_list;
    const bool is_table = line.trimmed().startsWith('|');
    if (!is_code && !is_table && !is_heading) line = break_line(line, columns);
  }
  return lines.join('\n');
}
