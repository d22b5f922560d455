#include "canvas/document/line_endings.h"

namespace {

constexpr QStringView line_end_texts[] = {u"", u"\n", u"\r\n", u"\r"};

// Only what Python counts as a line end, and one at the very end starts no further line.
QList<LineEnd> line_ends_in(QStringView text) {
  const auto is_end = [](QChar c) { return c == u'\n' || c == u'\r'; };
  QList<LineEnd> ends;
  while (!text.isEmpty()) {
    const QStringView rest(std::find_if(text.begin(), text.end(), is_end), text.end());
    const LineEnd end = rest.isEmpty()             ? LineEnd::None
                        : rest.startsWith(u"\r\n") ? LineEnd::CrLf
                        : rest.startsWith(u'\n')   ? LineEnd::Lf
                                                   : LineEnd::Cr;
    ends += end;
    text = rest.sliced(line_end_texts[int(end)].size());
  }
  return ends;
}

}  // namespace

LineEndings::LineEndings(const QString& text, const QList<LinePtr>& lines)
    : has_byte_order_mark_(text.startsWith(QChar::ByteOrderMark)) {
  const QList<LineEnd> ends = line_ends_in(QStringView(text).sliced(has_byte_order_mark_));
  for (qsizetype i = 0; i < std::min(ends.size(), lines.size()); ++i) lines[i]->line_end_ = ends[i];
  if (ends.isEmpty()) return;
  ends_with_line_end_ = ends.last() != LineEnd::None;
  if (ends[0] != LineEnd::None) line_end_ = ends[0];
}

QString LineEndings::text(const QList<LinePtr>& lines, int first, int end) const {
  qsizetype length = 0;
  for (int i = first; i < end; ++i) length += lines[i]->source().size() + 2;
  QString text(length, Qt::Uninitialized);
  QChar* at = text.data();
  // Appending to the text would take longer than all else.
  const auto add = [&at](QStringView part) { at = std::copy(part.begin(), part.end(), at); };
  for (int i = first; i < end; ++i) {
    add(lines[i]->source());
    add(line_end_texts[int(end_of(lines, i))]);
  }
  text.truncate(at - text.constData());
  return text;
}

LineEnd LineEndings::end_of(const QList<LinePtr>& lines, int index) const {
  const auto own_end = [this](const CodeLine& line) {
    return line.line_end_ == LineEnd::None ? line_end_ : line.line_end_;
  };
  const bool is_empty = lines[index]->source().isEmpty();
  if (!is_empty && !ends_with_line_end_ && index == lines.size() - 1) return LineEnd::None;
  const LineEnd end = own_end(*lines[index]);
  // Together they would be read as one line end.
  const bool follows_cr = is_empty && index > 0 && own_end(*lines[index - 1]) == LineEnd::Cr;
  return follows_cr && end == LineEnd::Lf ? LineEnd::CrLf : end;
}
