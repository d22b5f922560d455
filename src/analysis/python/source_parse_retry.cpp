#include "analysis/python/source_parse_retry.h"

#include <QRegularExpression>

#include "base/files.h"
#include "base/python_text.h"

namespace {

// Which line has to go so that the others may parse; -1 when the error names none of them.
qsizetype line_to_blank(const QStringList& lines, const SyntaxError& error) {
  const int lineno = error.lineno.value_or(0);
  const bool block_is_missing = error.message.contains("expected an indented block");
  // Python reports the line behind the header, or the header itself when nothing follows it.
  if (block_is_missing && !error.message.endsWith(QString(" on line %1").arg(lineno)))
    return std::max<qsizetype>(0, get_index_of_the_first_up_no_empty_line(lines, lineno - 2));
  return lineno <= lines.size() ? lineno - 1 : -1;
}

// Keeps the blocks around it as they are.
QString blanked_line(const QStringList& lines, qsizetype index) {
  static const QRegularExpression indentation("^[ \t]*");
  return index == 0 ? QString() : indentation.match(lines[index - 1]).captured() + '\n';
}

}  // namespace

Result<PartlyParsedLines> parse_with_blanked_lines(const QStringList& code_lines) {
  PartlyParsedLines parsed{code_lines, {}, {}};
  for (int failures = 0;;) {
    Result<ParsedSource> source = parse_python(combine_code(parsed.lines));
    if (!source) return Error{source.error()};
    parsed.module = source->module;
    if (parsed.module) return parsed;

    const qsizetype index = line_to_blank(parsed.lines, source->error);
    if (++failures > 30 || index < 0) return PartlyParsedLines{{}, {}, parsed.error_lines_no};
    if (failures > 5) {  // again and again, as the cut can take a block from its header
      parsed.lines.resize(index);
    } else {
      parsed.lines[index] = blanked_line(parsed.lines, index);
      parsed.error_lines_no += index;
    }
  }
}

QStringList read_code_lines(const QString& file_path) {
  return file_lines(read_text(file_path).value_or({}));
}

QString combine_code(const QStringList& code_lines) {
  QString code;
  for (const QString& line : code_lines) code += line.isEmpty() ? "\n" : line;
  return code;
}

qsizetype get_index_of_the_first_up_no_empty_line(const QStringList& code_lines, qsizetype index) {
  index = std::min(index, code_lines.size() - 1);
  while (index >= 0 && is_blank(code_lines[index])) --index;
  return std::max<qsizetype>(index, -1);
}
