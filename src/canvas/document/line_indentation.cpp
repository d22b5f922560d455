#include "canvas/document/line_indentation.h"

#include <algorithm>

namespace {

template <typename AfterTab>
int width(QStringView line, AfterTab after_tab) {
  int width = 0;
  for (const QChar character : line) {
    switch (character.unicode()) {
      case u' ':
        ++width;
        break;
      case u'\t':
        width = after_tab(width);
        break;
      case u'\f':
        width = 0;
        break;
      default:
        return width;
    }
  }
  return width;
}

}  // namespace

qsizetype indentation_length(QStringView line) {
  const auto is_indentation = [](QChar c) { return c == u' ' || c == u'\t' || c == u'\f'; };
  return std::find_if_not(line.begin(), line.end(), is_indentation) - line.begin();
}

int indent_width(QStringView line) {
  return width(line, [](int before) { return before + 4; });
}

int python_column(QStringView line) {
  return width(line, [](int before) { return before / 8 * 8 + 8; });
}

QString with_indent_width(QStringView white_space, int width, bool use_tabs) {
  while (indent_width(white_space) > width) white_space.chop(1);
  const int missing = width - indent_width(white_space);
  const int tabs = use_tabs ? missing / 4 : 0;
  return white_space.toString() + QString(tabs, u'\t') + QString(missing - 4 * tabs, u' ');
}
