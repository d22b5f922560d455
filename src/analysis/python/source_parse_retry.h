#pragma once

#include <QStringList>

#include "analysis/python/python_syntax.h"

// Code that someone is still typing, read as far as Python understands it.
struct PartlyParsedLines {
  QStringList lines;  // as parsed: blanked where they failed, and perhaps without the last ones
  std::optional<SyntaxNode> module;
  QList<qsizetype> error_lines_no;  // which lines were blanked, from 0, in this order
};

// Blanks up to five lines that keep Python from parsing the rest, which stays on its line numbers,
// and cuts the lines before each further one. The result is empty when that does not help either.
// The lines are those of file_lines(). Waits for Python, as parse_python() does.
Result<PartlyParsedLines> parse_with_blanked_lines(const QStringList& code_lines);

// As parse_with_blanked_lines() takes them; none when the file can't be read as UTF-8.
QStringList read_code_lines(const QString& file_path);

// The text of the lines, where an empty one counts as a line too.
QString combine_code(const QStringList& code_lines);
// The nearest line at `index` or above it that is not blank, otherwise -1.
qsizetype get_index_of_the_first_up_no_empty_line(const QStringList& code_lines, qsizetype index);
