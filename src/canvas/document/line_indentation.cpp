#include "canvas/document/line_indentation.h"

#include <algorithm>

qsizetype indentation_length(QStringView line) {
  const auto is_indentation = [](QChar c) { return c == u' ' || c == u'\t' || c == u'\f'; };
  return std::find_if_not(line.begin(), line.end(), is_indentation) - line.begin();
}

int indent_width(QStringView line) {
  int width = 0;
  for (const QChar c : line.first(indentation_length(line)))
    width = c == u'\f' ? 0 : c == u'\t' ? width + 4 : width + 1;
  return width;
}

int python_column(QStringView line) {
  int column = 0;
  for (const QChar c : line.first(indentation_length(line)))
    column = c == u'\f' ? 0 : c == u'\t' ? column / 8 * 8 + 8 : column + 1;
  return column;
}

QString with_indent_width(QStringView white_space, int width, bool use_tabs) {
  while (indent_width(white_space) > width) white_space.chop(1);
  const int missing = width - indent_width(white_space);
  const int tabs = use_tabs ? missing / 4 : 0;
  return white_space.toString() + QString(tabs, u'\t') + QString(missing - 4 * tabs, u' ');
}
