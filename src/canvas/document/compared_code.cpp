#include "canvas/document/compared_code.h"

#include "analysis/python_lexer.h"
#include "base/line_diff.h"
#include "base/python_text.h"
#include "base/text_difference.h"
#include "canvas/document/line_indentation.h"

namespace {

// Of any other white space Python says that it doesn't belong there.
QString without_blanks_at_end(QString text) {
  const auto is_blank_to_python = [](QChar c) { return c == u' ' || c == u'\t' || c == u'\f'; };
  while (!text.isEmpty() && is_blank_to_python(text.back())) text.chop(1);
  return text;
}

struct Line {
  QString text;
  LexerState start;
  LineShape shape;

  bool begins_statement() const { return shape.has_code && !start.is_open(); }
  // Python minds it even when it is blank.
  bool belongs_to_line_above() const { return start.quote || start.backslash; }
};

QList<Line> lines_with_states(const QStringList& texts) {
  QList<Line> lines;
  LexerState state;
  for (const QString& text : texts) {
    const LexerState start = state_before(text, state);
    const LineShape shape = line_shape(text, start);
    lines += {text, start, shape};
    state = shape.end;
  }
  return lines;
}

// The text of a line without the white space that means nothing where another line stands.
QString meaning_at(const Line& place, const QString& text) {
  QString meaning = without_blanks_at_end(text);
  // Behind a backslash it is a mistake.
  if (place.shape.end.quote || meaning.endsWith('\\')) meaning = text;
  if (place.start.brackets == 0 || place.start.quote) return meaning;
  return QString(indent_width(meaning), ' ') + meaning.sliced(indentation_length(meaning));
}

// With nothing else, and some of them are.
bool are_indented_with(QChar white_space, const QList<Line>& lines) {
  QString found;
  for (const Line& line : lines)
    if (line.begins_statement()) found += line.text.first(indentation_length(line.text));
  return !found.isEmpty() && found.count(white_space) == found.size();
}

// Tabs for blanks or the other way round, as the file has them: a block of Python can't mix them.
void indent_like(const QList<Line>& file, QList<Line>& lines) {
  const bool use_tabs = are_indented_with('\t', file);
  if (!use_tabs && !are_indented_with(' ', file)) return;
  if (!are_indented_with(use_tabs ? ' ' : '\t', lines)) return;
  const auto is_uneven = [](const Line& line) {
    return line.begins_statement() && indent_width(line.text) % 4 != 0;
  };
  if (std::ranges::any_of(lines, is_uneven)) return;
  for (Line& line : lines) {
    if (line.start.quote) continue;
    const QString white_space = with_indent_width(u"", indent_width(line.text), use_tabs);
    line.text.replace(0, indentation_length(line.text), white_space);
  }
}

// From `first` to `end` - 1, in a text or among its lines that count.
struct Range {
  int first;
  int end;

  bool is_empty() const { return first == end; }
};

// A text and its lines that count.
struct Side {
  explicit Side(const QList<Line>& all_lines) : lines(all_lines) {
    for (int i = 0; i < lines.size(); ++i) {
      const Line& line = lines[i];
      if (!line.belongs_to_line_above() && without_blanks_at_end(line.text).isEmpty()) continue;
      places += i;
      meanings += meaning_at(line, line.text);
    }
  }

  int place_behind(int index) const { return index > 0 ? places[index - 1] + 1 : 0; }
  Range without_lines_around(const Range& part) const {
    const int end = place_behind(part.end);
    return {part.is_empty() ? end : places[part.first], end};
  }
  Range with_blank_lines_around(const Range& part) const {
    return {place_behind(part.first), places.value(part.end, int(lines.size()))};
  }
  QStringList texts(const Range& range) const {
    QStringList texts;
    for (int i = range.first; i < range.end; ++i) texts += lines[i].text;
    return texts;
  }

  const QList<Line>& lines;
  QList<int> places;
  QStringList meanings;
};

// Lines that only one text has can often be taken to begin at several places, such as with the end
// of the function above. This moves them to where they are indented least.
void move_to_least_indented(const QStringList& old_lines, EqualRun& above,
                            const QStringList& new_lines, EqualRun& below) {
  const Range old_part{above.first + above.size, below.first};
  const Range new_part{above.second + above.size, below.second};
  if (old_part.is_empty() == new_part.is_empty()) return;
  const QStringList& lines = old_part.is_empty() ? new_lines : old_lines;
  const auto [first, end] = old_part.is_empty() ? new_part : old_part;
  int way = 0;
  while (way > -above.size && lines[first + way - 1] == lines[end + way - 1]) --way;
  int best = way;
  while (way < below.size && lines[first + way] == lines[end + way]) {
    ++way;
    if (indentation_length(lines[first + way]) < indentation_length(lines[first + best]))
      best = way;
  }
  above.size += best;
  below = {below.first + best, below.second + best, below.size - best};
}

std::vector<EqualRun> equal_runs(const QStringList& old_lines, const QStringList& new_lines) {
  // The matcher finds little among lines that a text has very often.
  const auto [same, old_end, new_end] = difference_of_sequences(old_lines, new_lines);
  const LineMatcher matcher(old_lines.sliced(same, old_end - same),
                            new_lines.sliced(same, new_end - same));
  std::vector<EqualRun> runs = {{0, 0, int(same)}};
  for (const EqualRun& run : matcher.runs())
    runs.push_back({int(same) + run.first, int(same) + run.second, run.size});
  runs.back().size = int(old_lines.size() - old_end);
  for (size_t i = 1; i < runs.size(); ++i)
    move_to_least_indented(old_lines, runs[i - 1], new_lines, runs[i]);
  return runs;
}

// Between two lines that both texts have.
void add_difference(QList<CodeDifference>& differences, const Side& old_side, const Range& old_part,
                    const Side& new_side, const Range& new_part) {
  const Range old_lines = old_side.with_blank_lines_around(old_part);
  const Range new_lines = new_side.with_blank_lines_around(new_part);
  Range shown = old_side.without_lines_around(old_part);
  if (old_part.is_empty() && new_part.is_empty()) {
    const bool may_be_blank = new_lines.end == new_side.lines.size() ||
                              !new_side.lines[new_lines.end].belongs_to_line_above();
    if (may_be_blank) return;
    shown = old_lines;
  }
  const QStringList texts = new_side.texts(new_lines);
  if (texts == old_side.texts(old_lines)) return;
  const QStringList new_texts = new_side.texts(new_side.without_lines_around(new_part));
  differences +=
      CodeDifference{{old_lines.first, old_lines.end, texts}, {shown.first, shown.end, new_texts}};
}

}  // namespace

QList<CodeDifference> compare_code(const QStringList& old_texts, const QString& text) {
  QStringList new_texts = with_line_feeds(text).split('\n');
  if (new_texts.last().isEmpty()) new_texts.removeLast();
  if (!new_texts.isEmpty() && new_texts.first().startsWith(QChar::ByteOrderMark))
    new_texts.first().remove(0, 1);
  const QList<Line> old_lines = lines_with_states(old_texts);
  QList<Line> new_lines = lines_with_states(new_texts);
  indent_like(old_lines, new_lines);
  const Side old_side(old_lines);
  const Side new_side(new_lines);

  QList<CodeDifference> differences;
  Range old_part{0, 0};
  Range new_part{0, 0};
  for (const EqualRun& run : equal_runs(old_side.meanings, new_side.meanings)) {
    for (int i = 0; i < run.size; ++i) {
      old_part.end = run.first + i;
      new_part.end = run.second + i;
      const QString& old_text = old_texts[old_side.places[old_part.end]];
      const Line& new_line = new_lines[new_side.places[new_part.end]];
      if (meaning_at(new_line, old_text) != new_side.meanings[new_part.end])
        continue;  // means another thing there
      add_difference(differences, old_side, old_part, new_side, new_part);
      old_part.first = old_part.end + 1;
      new_part.first = new_part.end + 1;
    }
  }
  old_part.end = int(old_side.places.size());
  new_part.end = int(new_side.places.size());
  add_difference(differences, old_side, old_part, new_side, new_part);
  return differences;
}
