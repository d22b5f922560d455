#include "canvas/editing/recorded_text.h"

#include "base/text_difference.h"
#include "canvas/document/canvas_document.h"

namespace {

// Where the line begins that stands `count` lines below the one at `at`.
qsizetype skip_lines(const QString& text, qsizetype at, int count) {
  const QChar* characters = text.constData();  // ends with a 0
  const auto ends_line = [characters](qsizetype i) {
    return (characters[i] == u'\n') | ((characters[i] == u'\r') & (characters[i + 1] != u'\n'));
  };
  constexpr qsizetype block = 4096;  // without a branch the compiler takes many at once
  while (at + block < text.size()) {
    quint16 ends = 0;
    for (qsizetype i = at; i < at + block; ++i) ends += ends_line(i);
    if (ends >= count) break;
    count -= ends;
    at += block;
  }
  for (; count > 0 && at < text.size(); ++at) count -= ends_line(at);
  return at;
}

}  // namespace

void RecordedText::begin_with(const QString& text) {
  changes_.clear();
  text_ = text;
}

void RecordedText::add(const LineEdit& edit, const CanvasDocument& document,
                       const UndoState& old_state, const UndoState& new_state) {
  const QList<LinesState::Place>& taken = edit.before.add_items;
  const QList<LinesState::Place>& added = edit.after.add_items;
  const int count = int(document.item_line_list_as_codelineno().size());
  const int old_count = count + int(taken.size() - added.size());
  int above = std::min(count, old_count);  // lines that both texts have there
  int below = above;
  const auto change = [&above, &below](int number, int line_count) {
    above = std::min(above, number - 1);
    below = std::min(below, line_count - number);
  };
  for (const auto& [line, number] : taken) change(number, old_count);
  for (const auto& [line, number] : added) change(number, count);
  for (const auto& [line, source] : edit.after.replace_content_of_lines)
    change(line->codelineno_with_comment(), count);
  // Their neighbours can have got other line ends.
  above = std::max(above - 1, 0);
  below = std::clamp(below - 1, 0, std::min(count, old_count) - above);
  changes_ += {document.has_byte_order_mark(),
               above,
               old_count - below - above,
               document.text(above, count - below),
               old_state.text_part,
               new_state.text_part};
}

void RecordedText::take(const QString& new_text, const UndoState& old_state,
                        const UndoState& new_state) {
  replace(0, text().size(), new_text, old_state.text_part, new_state.text_part);
}

void RecordedText::restore(const UndoState& state) {
  text();
  const auto& [start, end, part] = *state.text_part;
  text_.replace(start, end - start, part);
}

const QString& RecordedText::text() {
  for (const Change& change : std::exchange(changes_, {})) {
    const bool has_mark = change.has_mark && text_.startsWith(QChar::ByteOrderMark);
    const qsizetype start = skip_lines(text_, has_mark, change.first);
    const qsizetype end = skip_lines(text_, start, change.old_count);
    replace(start, end, change.lines, change.before, change.after);
  }
  return text_;
}

void RecordedText::replace(qsizetype start, qsizetype end, const QString& text, const Part& before,
                           const Part& after) {
  const QStringView old_text = QStringView(text_).sliced(start, end - start);
  const auto [same, old_end, new_end] = difference_of(old_text, text);
  const QString old_part = old_text.sliced(same, old_end - same).toString();
  const QString part = text.sliced(same, new_end - same);
  *before = {start + same, start + new_end, old_part};
  *after = {start + same, start + old_end, part};
  text_.replace(start + same, old_end - same, part);
}
