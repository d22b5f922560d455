#include "canvas/document/compared_code.h"

#include <QRegularExpression>
#include <limits>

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

// For each of these lines a number: the lower, the more a reader sees something begin there. It is
// indented little, as is the code below a comment, and there are blank lines above.
QList<int> beginnings_of(const QList<Line>& lines, const QList<int>& places) {
  QList<int> beginnings(places.size(), std::numeric_limits<int>::max());
  int indent_below = 0;
  for (qsizetype i = places.size() - 1; i >= 0; --i) {
    const Line& line = lines[places[i]];
    if (line.start.is_open()) continue;
    const int indent = indent_width(line.text);
    indent_below = line.shape.has_code ? indent : std::max(indent, indent_below);
    const bool is_apart = i == 0 || places[i - 1] < places[i] - 1;
    beginnings[i] = 2 * indent_below + !is_apart;
  }
  return beginnings;
}

// Names what the line begins, a function or class, with its indentation. Empty for other lines.
QString header_of(const Line& line) {
  static const QRegularExpression header("^\\s*(async\\s+)?(def|class)\\s+\\w+");
  if (!line.begins_statement() || !begins_like_header(line.text)) return {};
  return header.match(line.text).captured();
}

// A text and its lines that count.
struct Side {
  explicit Side(const QList<Line>& all_lines) : lines(all_lines) {
    for (int i = 0; i < lines.size(); ++i) {
      const Line& line = lines[i];
      if (!line.belongs_to_line_above() && without_blanks_at_end(line.text).isEmpty()) continue;
      places += i;
      meanings += meaning_at(line, line.text);
      headers += header_of(line);
    }
    beginnings = beginnings_of(lines, places);
  }

  int place_behind(int index) const { return index > 0 ? places[index - 1] + 1 : 0; }
  Range without_blank_lines_around(const Range& part) const {
    const int end = place_behind(part.end);
    return {part.is_empty() ? end : places[part.first], end};
  }
  Range with_blank_lines_above(const Range& part) const {
    return {place_behind(part.first), place_behind(part.end)};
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
  QStringList headers;
  QList<int> beginnings;
};

// Adds where both have the same lines, from the top down.
void add_equal_runs(std::vector<EqualRun>& runs, const QStringList& old_lines, int old_start,
                    const QStringList& new_lines, int new_start) {
  const auto add = [&](qsizetype old_line, qsizetype new_line, qsizetype size) {
    const EqualRun run{int(old_start + old_line), int(new_start + new_line), int(size)};
    EqualRun& last = runs.back();
    const bool goes_on =
        last.first + last.size == run.first && last.second + last.size == run.second;
    goes_on ? void(last.size += run.size) : runs.push_back(run);
  };
  // The matcher finds little among lines that a text has very often.
  const auto [same, old_end, new_end] = difference_of_sequences(old_lines, new_lines);
  add(0, 0, same);
  const LineMatcher matcher(old_lines.sliced(same, old_end - same),
                            new_lines.sliced(same, new_end - same));
  const qsizetype size_below = old_lines.size() - old_end;
  const bool has_found = matcher.runs().size() > 1;  // the last one is empty
  if (!has_found) return add(old_end, new_end, size_below);
  qsizetype old_line = same;
  qsizetype new_line = same;
  for (const EqualRun& run : matcher.runs()) {
    const qsizetype old_run = same + run.first;
    const qsizetype new_run = same + run.second;
    // Here they are fewer.
    add_equal_runs(runs, old_lines.sliced(old_line, old_run - old_line), int(old_start + old_line),
                   new_lines.sliced(new_line, new_run - new_line), int(new_start + new_line));
    add(old_run, new_run, run.size);
    old_line = old_run + run.size;
    new_line = new_run + run.size;
  }
  add(old_end, new_end, size_below);
}

// Lines that only one text has can often be taken to begin at several places, such as with the end
// of the function above. This moves them to where a reader would see the beginning.
void move_to_beginning(const Side& old_side, const Side& new_side, EqualRun& above,
                       EqualRun& below) {
  const Range old_part{above.first + above.size, below.first};
  const Range new_part{above.second + above.size, below.second};
  if (old_part.is_empty() == new_part.is_empty()) return;
  const Side& side = old_part.is_empty() ? new_side : old_side;
  const auto [first, end] = old_part.is_empty() ? new_part : old_part;
  const QStringList& lines = side.meanings;
  int way = 0;
  while (way > -above.size && lines[first + way - 1] == lines[end + way - 1]) --way;
  int best = way;
  while (way < below.size && lines[first + way] == lines[end + way]) {
    ++way;
    if (side.beginnings[first + way] < side.beginnings[first + best]) best = way;
  }
  above.size += best;
  below = {below.first + best, below.second + best, below.size - best};
}

std::vector<EqualRun> equal_runs(const Side& old_side, const Side& new_side) {
  std::vector<EqualRun> runs = {{0, 0, 0}};
  add_equal_runs(runs, old_side.meanings, 0, new_side.meanings, 0);
  for (size_t i = 1; i < runs.size(); ++i)
    move_to_beginning(old_side, new_side, runs[i - 1], runs[i]);
  return runs;
}

// Of the function or class that a line belongs to, or -1.
int indent_of_header(const QList<Line>& lines, int place) {
  while (place > 0 && lines[place].start.is_open()) --place;
  int indent = indent_width(lines[place].text);
  while (indent > 0 && --place >= 0) {
    const Line& line = lines[place];
    if (!line.begins_statement() || indent_width(line.text) >= indent) continue;
    indent = indent_width(line.text);
    if (begins_like_header(line.text)) return indent;
  }
  return -1;
}

// Where the code leaves what this header begins, with the comments that belong to what follows.
int end_of_block(const Side& side, const Range& part, int header_indent) {
  const auto line_at = [&side](int index) -> const Line& { return side.lines[side.places[index]]; };
  const auto is_outside = [&](int index) {
    return !line_at(index).start.is_open() && indent_width(line_at(index).text) <= header_indent;
  };
  const auto has_code = [&](int index) { return line_at(index).shape.has_code; };
  int end = part.first;
  while (end < part.end && !(is_outside(end) && has_code(end))) ++end;
  while (end > part.first && is_outside(end - 1) && !has_code(end - 1)) --end;
  return end;
}

// With what stands right above its header, such as decorators.
Range function_at(const Side& side, int header, const Range& part) {
  const int indent = indent_width(side.lines[side.places[header]].text);
  int first = header;
  const auto belongs_to_header = [&](int index) {
    const auto& [text, start, shape] = side.lines[side.places[index]];
    const QStringView code = QStringView(text).sliced(indentation_length(text));
    return !start.is_open() && indent_width(text) == indent &&
           (code.startsWith('@') || code.startsWith('#'));
  };
  while (first > part.first && belongs_to_header(first - 1)) --first;
  return {first, end_of_block(side, {header + 1, part.end}, indent)};
}

class Comparison {
 public:
  Comparison(const QList<Line>& old_lines, const QList<Line>& new_lines)
      : old_side_(old_lines), new_side_(new_lines) {}

  QList<CodeDifference> differences();

 private:
  bool means_the_same(int old_index, int new_index) const;
  // Both stand between lines that the texts have in common.
  void compare(Range old_part, Range new_part);
  // The first in the new part that the old one has, too, and where that is.
  std::optional<std::pair<Range, Range>> function_in_both(const Range& old_part,
                                                          const Range& new_part) const;
  void compare_blocks(Range old_part, Range new_part, bool is_last);
  void compare(const Range& old_part, Range old_lines, const Range& new_part, Range new_lines);

  const Side old_side_;
  const Side new_side_;
  QList<CodeDifference> differences_;
};

QList<CodeDifference> Comparison::differences() {
  int old_first = 0;
  int new_first = 0;
  for (const EqualRun& run : equal_runs(old_side_, new_side_)) {
    for (int i = 0; i < run.size; ++i) {
      const int old_end = run.first + i;
      const int new_end = run.second + i;
      if (!means_the_same(old_end, new_end)) continue;
      compare({old_first, old_end}, {new_first, new_end});
      old_first = old_end + 1;
      new_first = new_end + 1;
    }
  }
  compare({old_first, int(old_side_.places.size())}, {new_first, int(new_side_.places.size())});
  return differences_;
}

// In the place of the new line, such as within a string.
bool Comparison::means_the_same(int old_index, int new_index) const {
  const QString& old_text = old_side_.lines[old_side_.places[old_index]].text;
  const Line& new_line = new_side_.lines[new_side_.places[new_index]];
  return meaning_at(new_line, old_text) == new_side_.meanings[new_index];
}

std::optional<std::pair<Range, Range>> Comparison::function_in_both(const Range& old_part,
                                                                    const Range& new_part) const {
  const auto old_begin = old_side_.headers.begin() + old_part.first;
  const auto old_end = old_side_.headers.begin() + old_part.end;
  for (int i = new_part.first; i < new_part.end; ++i) {
    if (new_side_.headers[i].isEmpty()) continue;
    const auto found = std::find(old_begin, old_end, new_side_.headers[i]);
    if (found == old_end) continue;
    return std::pair(function_at(old_side_, int(found - old_side_.headers.begin()), old_part),
                     function_at(new_side_, i, new_part));
  }
  return {};
}

void Comparison::compare(Range old_part, Range new_part) {
  // Whoever takes over a function that has no line in common with the old one doesn't expect the
  // code around it to go.
  while (const auto functions = function_in_both(old_part, new_part)) {
    auto [old_function, new_function] = *functions;
    if (old_function.first > old_part.first)
      compare_blocks({old_part.first, old_function.first}, {new_part.first, new_function.first},
                     false);
    else
      new_function.first = new_part.first;
    old_part.first = old_function.first;
    new_part.first = new_function.first;
    if (old_function.end == old_part.end) break;
    compare(old_function, old_side_.with_blank_lines_above(old_function), new_function,
            new_side_.with_blank_lines_above(new_function));
    old_part.first = old_function.end;
    new_part.first = new_function.end;
  }
  compare_blocks(old_part, new_part, true);
}

void Comparison::compare_blocks(Range old_part, Range new_part, bool is_last) {
  // Whoever takes over the last line of a function doesn't expect the functions below it to go.
  while (!old_part.is_empty()) {
    const int header_indent = indent_of_header(old_side_.lines, old_side_.places[old_part.first]);
    const Range old_block{old_part.first, end_of_block(old_side_, old_part, header_indent)};
    if (old_block.is_empty() || old_block.end == old_part.end) break;
    const Range new_block{new_part.first, end_of_block(new_side_, new_part, header_indent)};
    compare(old_block, old_side_.with_blank_lines_above(old_block), new_block,
            new_side_.with_blank_lines_above(new_block));
    old_part.first = old_block.end;
    new_part.first = new_block.end;
  }
  const bool takes_all = is_last || new_part.end == 0;
  const auto lines = takes_all ? &Side::with_blank_lines_around : &Side::with_blank_lines_above;
  compare(old_part, (old_side_.*lines)(old_part), new_part, (new_side_.*lines)(new_part));
}

void Comparison::compare(const Range& old_part, Range old_lines, const Range& new_part,
                         Range new_lines) {
  // The beginning of a text doesn't tell how far to keep from what stands above in the file.
  if (old_part.first > 0 && new_part.first == 0 && !old_part.is_empty() && !new_part.is_empty()) {
    old_lines.first = old_side_.places[old_part.first];
    new_lines.first = new_side_.places[new_part.first];
  }
  Range shown = old_side_.without_blank_lines_around(old_part);
  if (old_part.is_empty() && new_part.is_empty()) {
    const bool may_be_blank = new_lines.end == new_side_.lines.size() ||
                              !new_side_.lines[new_lines.end].belongs_to_line_above();
    if (may_be_blank) return;
    shown = old_lines;
  }
  const QStringList texts = new_side_.texts(new_lines);
  if (texts == old_side_.texts(old_lines)) return;
  const QStringList shown_texts = new_side_.texts(new_side_.without_blank_lines_around(new_part));
  differences_ += CodeDifference{{old_lines.first, old_lines.end, texts},
                                 {shown.first, shown.end, shown_texts}};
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
  return Comparison(old_lines, new_lines).differences();
}
