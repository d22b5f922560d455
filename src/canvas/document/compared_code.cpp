#include "canvas/document/compared_code.h"

#include <limits>

#include "analysis/python_lexer.h"
#include "base/line_diff.h"
#include "base/python_text.h"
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

enum class Indentation { None, Blanks, Tabs, Mixed };

Indentation indentation_of(const QList<Line>& lines) {
  bool has_blanks = false;
  bool has_tabs = false;
  for (const Line& line : lines) {
    if (!line.begins_statement()) continue;
    const QStringView white_space = QStringView(line.text).first(indentation_length(line.text));
    has_blanks |= white_space.contains(u' ');
    has_tabs |= white_space.contains(u'\t');
  }
  return has_blanks && has_tabs ? Indentation::Mixed
         : has_blanks           ? Indentation::Blanks
         : has_tabs             ? Indentation::Tabs
                                : Indentation::None;
}

// Tabs for blanks or the other way round, as the file has them: a block of Python can't mix them.
void indent_like(QList<Line>& lines, Indentation wanted) {
  const Indentation present = indentation_of(lines);
  const bool use_tabs = wanted == Indentation::Tabs;
  if (present != (use_tabs ? Indentation::Blanks : Indentation::Tabs)) return;
  if (!use_tabs && wanted != Indentation::Blanks) return;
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

// The lines of a text that count, and for each where the other text has it, or -1.
struct Side {
  explicit Side(const QList<Line>& all_lines) {
    for (int i = 0; i < all_lines.size(); ++i) {
      const Line& line = all_lines[i];
      if (!line.belongs_to_line_above() && without_blanks_at_end(line.text).isEmpty()) continue;
      places += i;
      meanings += meaning_at(line, line.text);
    }
    beginnings = beginnings_of(all_lines, places);
    matches.assign(places.size(), -1);
  }

  int match_of(qsizetype index, int at_end) const {
    return index < std::ssize(matches) ? matches[index] : at_end;
  }

  QList<int> places;
  QStringList meanings;
  QList<int> beginnings;
  std::vector<int> matches;
};

// Lines that only one text has can often be taken to begin at several places, such as with the end
// of the function above. This moves them to where a reader would see the beginning.
void move_to_beginning(Side& side, Side& other, int first, int end) {
  const int other_end = int(other.matches.size());
  const int above = first > 0 ? side.matches[first - 1] : -1;
  if (side.match_of(end, other_end) != above + 1) return;  // they stand for other lines
  int highest = first;
  while (highest > 0 && side.matches[highest - 1] == above - (first - highest) &&
         side.meanings[highest - 1] == side.meanings[highest - 1 + end - first])
    --highest;
  int lowest = first;
  while (lowest + end - first < std::ssize(side.matches) &&
         side.matches[lowest + end - first] == above + 1 + (lowest - first) &&
         side.meanings[lowest] == side.meanings[lowest + end - first])
    ++lowest;
  int best = highest;
  for (int i = highest; i <= lowest && i < side.beginnings.size(); ++i)
    if (side.beginnings[i] < side.beginnings[best]) best = i;
  int match = above + 1 - (first - highest);
  for (int i = highest; i < lowest + end - first; ++i) {
    const bool is_alone = i >= best && i < best + end - first;
    side.matches[i] = is_alone ? -1 : match;
    if (!is_alone) other.matches[match++] = i;
  }
}

void move_to_beginning(Side& side, Side& other) {
  const int size = int(side.matches.size());
  for (int first = 0; first < size; ++first) {
    if (side.matches[first] >= 0) continue;
    int end = first;
    while (end < size && side.matches[end] < 0) ++end;
    move_to_beginning(side, other, first, end);
    while (end < size && side.matches[end] < 0) ++end;
    first = end;
  }
}

// A part between lines that both texts have, by the lines that count.
struct Gap {
  int first;
  int end;

  bool is_empty() const { return first == end; }
};

void match(Side& old_side, Side& new_side, Gap old_gap, Gap new_gap) {
  const QStringList& old_lines = old_side.meanings;
  const QStringList& new_lines = new_side.meanings;
  const auto match_lines = [&](int old_line, int new_line) {
    old_side.matches[old_line] = new_line;
    new_side.matches[new_line] = old_line;
  };
  // The matcher finds little among lines that a text has very often.
  const auto may_match = [&] { return !old_gap.is_empty() && !new_gap.is_empty(); };
  while (may_match() && old_lines[old_gap.first] == new_lines[new_gap.first])
    match_lines(old_gap.first++, new_gap.first++);
  while (may_match() && old_lines[old_gap.end - 1] == new_lines[new_gap.end - 1])
    match_lines(--old_gap.end, --new_gap.end);
  if (!may_match()) return;
  const LineMatcher matcher(old_lines.sliced(old_gap.first, old_gap.end - old_gap.first),
                            new_lines.sliced(new_gap.first, new_gap.end - new_gap.first));
  if (matcher.runs().size() == 1) return;  // only the empty one at the end
  int old_line = old_gap.first;
  int new_line = new_gap.first;
  for (const EqualRun& run : matcher.runs()) {
    const int old_end = old_gap.first + run.first;
    const int new_end = new_gap.first + run.second;
    // Here they are fewer.
    match(old_side, new_side, {old_line, old_end}, {new_line, new_end});
    for (int i = 0; i < run.size; ++i) match_lines(old_end + i, new_end + i);
    old_line = old_end + run.size;
    new_line = new_end + run.size;
  }
}

QStringList texts_of(const QList<Line>& lines, int first, int end) {
  QStringList texts;
  for (int i = first; i < end; ++i) texts += lines[i].text;
  return texts;
}

}  // namespace

QList<CodeDifference> compare_code(const QStringList& old_texts, const QString& text) {
  QStringList new_texts = with_line_feeds(text).split('\n');
  if (new_texts.last().isEmpty()) new_texts.removeLast();
  if (!new_texts.isEmpty() && new_texts.first().startsWith(QChar::ByteOrderMark))
    new_texts.first().remove(0, 1);
  const QList<Line> old_lines = lines_with_states(old_texts);
  QList<Line> new_lines = lines_with_states(new_texts);
  indent_like(new_lines, indentation_of(old_lines));
  Side old_side(old_lines);
  Side new_side(new_lines);
  match(old_side, new_side, {0, int(old_side.matches.size())}, {0, int(new_side.matches.size())});
  move_to_beginning(old_side, new_side);
  move_to_beginning(new_side, old_side);

  QList<CodeDifference> differences;
  const auto place_of = [](const Side& side, int index, const QList<Line>& lines) {
    return index < side.places.size() ? side.places[index] : int(lines.size());
  };
  const auto behind = [](const Side& side, int index) {
    return index > 0 ? side.places[index - 1] + 1 : 0;
  };
  const auto compare_gap = [&](Gap old_gap, Gap new_gap) {
    const int old_first = behind(old_side, old_gap.first);
    const int old_end = place_of(old_side, old_gap.end, old_lines);
    const int new_end = place_of(new_side, new_gap.end, new_lines);
    const bool may_be_blank =
        new_end == new_lines.size() || !new_lines[new_end].belongs_to_line_above();
    if (old_gap.is_empty() && new_gap.is_empty() && (may_be_blank || old_first == old_end)) return;
    const QStringList lines = texts_of(new_lines, behind(new_side, new_gap.first), new_end);
    if (lines == old_texts.sliced(old_first, old_end - old_first)) return;
    CodeDifference difference{{old_first, old_end, lines}, {old_first, old_first, {}}};
    if (!old_gap.is_empty()) {
      difference.shown.first = old_side.places[old_gap.first];
      difference.shown.end = behind(old_side, old_gap.end);
    } else if (new_gap.is_empty()) {
      difference.shown.end = old_end;
    }
    if (!new_gap.is_empty())
      difference.shown.lines =
          texts_of(new_lines, new_side.places[new_gap.first], behind(new_side, new_gap.end));
    differences += difference;
  };

  Gap old_gap{0, 0};
  Gap new_gap{0, 0};
  for (; old_gap.end < std::ssize(old_side.matches); ++old_gap.end) {
    const int match = old_side.matches[old_gap.end];
    if (match < 0) continue;
    const Line& new_line = new_lines[new_side.places[match]];
    const QString& old_text = old_texts[old_side.places[old_gap.end]];
    if (meaning_at(new_line, old_text) != new_side.meanings[match])
      continue;  // means another thing
    new_gap.end = match;
    compare_gap(old_gap, new_gap);
    old_gap.first = old_gap.end + 1;
    new_gap.first = match + 1;
  }
  new_gap.end = int(new_side.matches.size());
  compare_gap(old_gap, new_gap);
  return differences;
}
