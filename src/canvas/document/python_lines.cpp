#include "canvas/document/python_lines.h"

#include <QRegularExpression>

#include "canvas/document/line_indentation.h"

namespace {

// Of any other white space Python says that it doesn't belong there.
QString without_blanks_at_end(QString text) {
  const auto is_blank_to_python = [](QChar c) { return c == u' ' || c == u'\t' || c == u'\f'; };
  while (!text.isEmpty() && is_blank_to_python(text.back())) text.chop(1);
  return text;
}

// The text of a line without the white space that means nothing where another line stands.
QString meaning_at(const PythonLine& place, const QString& text) {
  QString meaning = without_blanks_at_end(text);
  // Behind a backslash it is a mistake.
  if (place.shape.end.quote || meaning.endsWith('\\')) meaning = text;
  if (place.start.brackets == 0 || place.start.quote) return meaning;
  return QString(indent_width(meaning), ' ') + meaning.sliced(indentation_length(meaning));
}

// With nothing else, and some of them are.
bool are_indented_with(QChar white_space, const QList<PythonLine>& lines) {
  QString found;
  for (const PythonLine& line : lines)
    if (line.begins_statement()) found += line.text.first(indentation_length(line.text));
  return !found.isEmpty() && found.count(white_space) == found.size();
}

// Tabs for blanks or the other way round: a block of Python can't mix them.
void indent_like(const QList<PythonLine>& file, QList<PythonLine>& lines) {
  const bool use_tabs = are_indented_with('\t', file);
  if (!use_tabs && !are_indented_with(' ', file)) return;
  if (!are_indented_with(use_tabs ? ' ' : '\t', lines)) return;
  const auto is_uneven = [](const PythonLine& line) {
    return line.begins_statement() && indent_width(line.text) % 4 != 0;
  };
  if (std::ranges::any_of(lines, is_uneven)) return;
  for (PythonLine& line : lines) {
    if (line.start.quote) continue;
    const QString white_space = with_indent_width(u"", indent_width(line.text), use_tabs);
    line.text.replace(0, indentation_length(line.text), white_space);
  }
}

// Comments belong to the code below unless they are indented more.
void find_indents(QList<PythonLine>& lines) {
  int indent_below = 0;
  for (qsizetype i = lines.size() - 1; i >= 0; --i) {
    PythonLine& line = lines[i];
    if (line.start.is_open()) continue;
    const int indent = indent_width(line.text);
    if (line.shape.has_code)
      indent_below = indent;
    else if (line.counts)
      indent_below = std::max(indent, indent_below);
    line.indent = indent_below;
  }
}

void find_functions(QList<PythonLine>& lines) {
  static const QRegularExpression name("^\\s*(async\\s+)?(def|class)\\s+\\w+");
  QList<int> function_indents = {-1};  // of those around a line
  for (PythonLine& line : lines) {
    while (line.indent <= function_indents.last()) function_indents.removeLast();
    line.function_indent = function_indents.last();
    line.is_header = line.begins_statement() && begins_like_header(line.text);
    line.name = line.is_header ? name.match(line.text).captured() : line.meaning;
    if (line.is_header) function_indents += line.indent;
  }
}

}  // namespace

QList<PythonLine> python_lines(const QStringList& texts, const QList<PythonLine>& file) {
  QList<PythonLine> lines(texts.size());
  LexerState state;
  for (int i = 0; i < lines.size(); ++i) {
    PythonLine& line = lines[i];
    line.place = i;
    line.text = texts[i];
    line.start = state_before(line.text, state);
    line.shape = line_shape(line.text, line.start);
    state = line.shape.end;
  }
  indent_like(file, lines);
  for (PythonLine& line : lines) {
    line.meaning = meaning_at(line, line.text);
    line.counts = line.belongs_to_line_above() || !without_blanks_at_end(line.text).isEmpty();
  }
  find_indents(lines);
  find_functions(lines);
  return lines;
}

bool means_the_same(const PythonLine& old_line, const PythonLine& new_line) {
  return meaning_at(new_line, old_line.text) == new_line.meaning;
}
