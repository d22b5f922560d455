#include "canvas/document/line_block.h"

#include <QRegularExpression>
#include <set>

#include "base/list_tools.h"
#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"

namespace {

constexpr int step = 4;

// Web pages have them between words, and Python refuses them.
bool has_no_width(QChar character) {
  return character == u'\u200b' || character == u'\u2060' || character == QChar::ByteOrderMark;
}
bool is_odd_space(QChar character) {
  return character != u' ' && character != u'\f' &&
         (is_python_space(character) || has_no_width(character));
}

bool has_code(const CodeLine& line) {
  return line_shape(line.source(), line.lexer_state()).has_code;
}
bool begins_statement(const CodeLine& line) {
  return !line.lexer_state().is_open() && has_code(line);
}

// Where the decorators of a function begin.
int first_number_of(const CanvasDocument& document, const CodeLine& header) {
  int first = header.codelineno_with_comment();
  for (int number = first - 1; number > 0; --number) {
    const CodeLine& line = *document.get_item_line_by_lineno_in_pyfile(number);
    if (!begins_statement(line)) continue;
    if (!line.text_find().startsWith(u'@')) break;
    first = number;
  }
  return first;
}

// As the nearest indented line above does, or else below.
bool uses_tabs(const QList<LinePtr>& lines, int at) {
  const auto is_indented = [](const LinePtr& line) {
    return !line->white_space().isEmpty() && begins_statement(*line);
  };
  const auto place = lines.cbegin() + at;
  const auto above = std::find_if(std::make_reverse_iterator(place), lines.crend(), is_indented);
  if (above != lines.crend()) return (*above)->white_space().contains(u'\t');
  const auto below = std::find_if(place, lines.cend(), is_indented);
  return below != lines.cend() && (*below)->white_space().contains(u'\t');
}

// "else" and the like, which must directly follow their block.
bool continues_block(const CodeLine& line) {
  static const QRegularExpression clause("^(elif|else|except|finally|case)\\b");
  return clause.match(line.text_find()).hasMatch() &&
         line_shape(line.source(), line.lexer_state()).ends_with_colon;
}

// From the block of a line out of those that end behind it, as far as wanted. What follows must
// still stand in a block that is open then.
const CodeLine& block_at(const QList<LinePtr>& lines, int index, int wanted,
                         const CodeLine* following) {
  const int least = following ? following->indent() : 0;
  const bool must_be_deeper = following && continues_block(*following);
  const CodeLine* block = lines[index].get();
  while (--index >= 0 && block->indent() > wanted) {
    const int indent = lines[index]->indent();
    if (indent >= block->indent() || !begins_statement(*lines[index])) continue;
    if (indent < least || (indent == least && must_be_deeper)) break;
    block = lines[index].get();
  }
  return *block;
}

}  // namespace

QList<LinePtr> lines_of_file(const CanvasDocument& document, const QList<LinePtr>& lines,
                             Functions functions) {
  std::set<int> numbers;
  for (const LinePtr& line : lines) {
    const LinePtr in_file = line ? line_in_file(line) : nullptr;
    const int number = in_file ? in_file->codelineno_with_comment() : 0;
    if (number < 1 || document.get_item_line_by_lineno_in_pyfile(number) != in_file) continue;
    numbers.insert(number);
    const HousePtr house = in_file->house();
    if (functions == Functions::AsLines || !house) continue;
    const int end = get_end_lineno_of_house(*house);
    for (int i = first_number_of(document, *in_file); i <= end; ++i) numbers.insert(i);
  }
  QList<LinePtr> sorted;
  for (const int number : numbers) sorted += document.get_item_line_by_lineno_in_pyfile(number);
  return sorted;
}

QList<LinePtr> blank_lines_beside(const CanvasDocument& document, const QList<LinePtr>& function) {
  const auto header =
      std::ranges::find_if(function, [](const LinePtr& line) { return line->house() != nullptr; });
  if (header == function.end() || lines_of_file(document, {*header}, Functions::Whole) != function)
    return {};
  const int above = function.first()->codelineno_with_comment() - 1;
  const LinePtr outer_header = get_uphouse(**header)->name_line()->line_mapping();
  const bool is_first = above == (outer_header ? outer_header->codelineno_with_comment() : 0);
  const int step_on = is_first ? 1 : -1;
  QList<LinePtr> lines;
  for (int number = is_first ? function.last()->codelineno_with_comment() + 1 : above;;
       number += step_on) {
    const LinePtr line = number > 0 ? document.get_item_line_by_lineno_in_pyfile(number) : nullptr;
    if (!line || !line->text_find().isEmpty() || line->lexer_state().is_open()) return lines;
    lines += line;
  }
}

QStringList lines_of_text(const QString& text, QStringView before, QStringView behind,
                          LexerState state) {
  static const QRegularExpression line_end("\\r\\n|[\\n\\r]");
  QStringList lines = text.split(line_end);
  const auto is_plain = [](const QString& line) {
    return std::none_of(line.begin(), line.end(), is_odd_space);
  };
  if (std::ranges::all_of(lines, is_plain)) return lines;
  for (QString& line : lines) {
    const qsizetype start = &line == &lines.first() ? before.size() : 0;
    const QString whole = (start > 0 ? before.toString() : QString()) + line +
                          (&line == &lines.last() ? behind.toString() : QString());
    LineTokens tokens = tokenize_line(whole, state_before(whole, state));
    state = tokens.end;
    tokens.tokens.removeIf([](const PythonToken& token) {
      return token.kind != TokenKind::String && token.kind != TokenKind::Comment;
    });
    for (qsizetype i = line.size(); i-- > 0;) {
      const auto holds_space = [place = start + i](const PythonToken& token) {
        return token.start <= place && place < token.end;
      };
      if (!is_odd_space(line[i]) || std::ranges::any_of(tokens.tokens, holds_space)) continue;
      const int width = line[i] == u'\t' ? step : has_no_width(line[i]) ? 0 : 1;
      line.replace(i, 1, QString(width, u' '));
    }
  }
  return lines;
}

QList<LinePtr> new_lines(const QStringList& sources) {
  QList<LinePtr> lines;
  for (const QString& source : sources) lines += std::make_shared<CodeLine>(source);
  return lines;
}

std::optional<BlockPlace> place_in_file(const CanvasDocument& document, int at, int wanted,
                                        const QList<LinePtr>& moving, bool opens_block) {
  const QList<LinePtr> lines = without_items(document.item_line_list_as_codelineno(), moving);
  at -= int(std::ranges::count_if(
      moving, [at](const LinePtr& line) { return line->codelineno_with_comment() <= at; }));
  const auto place_like = [&](const CodeLine& line, int indent) {
    return BlockPlace{indent, line.white_space().toString(), uses_tabs(lines, at)};
  };
  if (at < lines.size()) {
    const LexerState state = lines[at]->lexer_state();
    if (state.quote) return {};
    if (state.is_open()) return place_like(*lines[at], wanted);
  }
  const auto next = std::find_if(lines.cbegin() + at, lines.cend(),
                                 [](const LinePtr& line) { return begins_statement(*line); });
  const CodeLine* below = next == lines.cend() ? nullptr : next->get();
  if (opens_block && below && below->indent() > wanted) below = nullptr;
  int above = at - 1;
  while (above >= 0 && !has_code(*lines[above])) --above;
  const bool is_first_of_block =
      above >= 0 && line_shape(lines[above]->source(), lines[above]->lexer_state()).ends_with_colon;
  while (above >= 0 && !begins_statement(*lines[above])) --above;
  const int most = above < 0 ? 0 : lines[above]->indent();
  if (below && below->indent() > most) return place_like(*below, below->indent());
  if (above < 0) return BlockPlace{0, {}, uses_tabs(lines, at)};
  if (is_first_of_block) return place_like(*lines[above], wanted > most ? wanted : most + step);
  const CodeLine& block = block_at(lines, above, wanted, below);
  return place_like(block, block.indent());
}

std::optional<BlockPlace> place_below(const CanvasDocument& document, const LinePtr& line,
                                      QStringView text) {
  const LexerState start_state = line->lexer_state();  // which an empty line would end
  const LexerState end = text.isEmpty() ? start_state : line_shape(text, start_state).end;
  if (end.quote) return {};
  const QList<LinePtr>& lines = document.item_line_list_as_codelineno();
  int start = line->place();
  while (!end.is_open() && start > 0 && lines[start]->lexer_state().is_open()) --start;
  return BlockPlace{lines[start]->indent(), lines[start]->white_space().toString(),
                    uses_tabs(lines, start + 1)};
}

// An empty line shows at the edge of its column even when it is indented less. Text that is typed
// there would end the house, so it gets the white space of the other lines. A string may have an
// edge of its own.
QString white_space_for_text(const CanvasDocument& document, const CodeLine& line) {
  if (!line.text_find().isEmpty() || line.kind() == CodeLine::Kind::Name)
    return line.white_space().toString();
  const auto column = std::static_pointer_cast<LineColumn>(line.upitem());
  if (line.kind() == CodeLine::Kind::Placeholder) {
    const int above = document.lines_above(column, 0);
    const bool with_tabs = uses_tabs(document.item_line_list_as_codelineno(), above);
    return with_indent_width(u"", line.indent(), with_tabs);
  }
  const QList<LinePtr>& lines = column->list0();
  const auto like = std::ranges::find(lines, column->indent(), &CodeLine::indent);
  LinePtr other = like == lines.end() ? nullptr : *like;
  if (line.lexer_state().quote) {
    int number = line.codelineno_with_comment();
    LinePtr above;
    do above = document.get_item_line_by_lineno_in_pyfile(--number);
    while (above->text_find().isEmpty());
    if (above->indent() < column->indent()) other = above;
  }
  return (other && other->indent() > line.indent() ? *other : line).white_space().toString();
}

LineBlock::LineBlock(const QStringList& sources, LexerState start) : end_(start) {
  for (const QString& source : sources) add(source, state_before(source, end_));
}

LineBlock::LineBlock(const QList<LinePtr>& lines) {
  for (const LinePtr& line : lines) {
    const bool is_new = line->codelineno_with_comment() < 0;
    add(line->source(), is_new ? state_before(line->source(), end_) : line->lexer_state());
  }
}

void LineBlock::add(const QString& source, LexerState state) {
  const LineShape shape = line_shape(source, state);
  const bool begins = shape.has_code && !state.is_open();
  if (begins) statement_ = lines_.size();
  lines_ += {.indent = indent_width(source),
             .is_empty = source.isEmpty(),
             .is_text = state.quote && text_stays_,
             .begins_statement = begins};
  if (shape.has_code) lines_[statement_].opens_block = shape.ends_with_colon;
  // Docstrings move along, and strings that began above the block.
  if (!state.quote && shape.end.quote) text_stays_ = !begins || !shape.only_string;
  end_ = shape.end;
}

// What all of it is indented by.
int LineBlock::own_indent() const {
  QList<Line> statements = lines_;
  statements.removeIf([](const Line& line) { return !line.begins_statement; });
  if (statements.isEmpty()) return lines_.isEmpty() ? 0 : lines_.first().indent;
  const int least = std::ranges::min(statements, {}, &Line::indent).indent;
  const Line& first = lines_.first();
  if (!first.begins_statement || first.indent > 0 || statements.size() == 1) return least;

  // A text that was marked from within a line lacks the indentation of this line. It shows when the
  // next lines stand deeper than Python allows.
  const int next = statements[1].indent;
  if (!first.opens_block) return next;
  const bool ends_between = std::ranges::any_of(
      statements, [next](const Line& line) { return 0 < line.indent && line.indent < next; });
  return ends_between ? next - step : least;
}

LineBlock::Indents LineBlock::indents_at(const std::optional<BlockPlace>& place) const {
  Indents indents;
  const bool can_leave = place && place->can_be_left;
  int own = own_indent();
  if (can_leave && lines_.first().indent > 0) own = lines_.first().indent;
  for (const Line& line : lines_) {
    const bool is_first = indents.isEmpty();
    if (!place || line.is_text || line.is_empty) {
      indents += std::nullopt;
      continue;
    }
    // What leaves the block that the first line came from must not leave the new one.
    if (line.begins_statement && !is_first && !can_leave) own = std::min(own, line.indent);
    const int least = line.begins_statement && !can_leave ? place->indent : 0;
    indents += std::max(place->indent + line.indent - own, least);
  }
  return indents;
}

std::optional<int> LineBlock::indent_below(const Indents& indents) const {
  if (end_.quote) return {};
  qsizetype last = lines_.size() - 1;
  while (last > 0 && !lines_[last].begins_statement) --last;
  return indents[last].value_or(0) + (lines_[last].opens_block ? step : 0);
}

void place_lines(CanvasDocument& document, const ColumnPtr& column, int index,
                 const QList<LinePtr>& lines, const LineBlock::Indents& indents,
                 const std::optional<BlockPlace>& place) {
  document.insert_lines(column, index, lines);
  for (qsizetype i = 0; i < lines.size(); ++i) {
    const LinePtr& line = lines[i];
    if (!indents[i]) continue;
    const bool is_new = line->codelineno_with_comment() < 0;
    // What moves to the edge keeps its own white space. A form feed at the beginning counts for
    // nothing.
    const QString own = line->white_space().toString();
    const bool keeps_own = !is_new && place->white_space.isEmpty() && !own.isEmpty();
    const QString start =
        keeps_own ? own : own.first(own.lastIndexOf(u'\f') + 1) + place->white_space;
    const bool with_tabs = keeps_own ? own.contains(u'\t') : place->uses_tabs;
    document.set_white_space(line, with_indent_width(start, *indents[i], with_tabs));
  }
}
