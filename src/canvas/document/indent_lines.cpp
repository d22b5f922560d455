#include "canvas/document/indent_lines.h"

#include "base/list_tools.h"
#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"

namespace {

void shift_with_houses(CanvasDocument& document, const QList<LinePtr>& lines, int step) {
  QList<LinePtr> all;
  for (const LinePtr& line : lines) {
    const LinePtr header = line->line_mapping();
    all += header ? header : line;
    if (const HousePtr house = line->house()) all += lines_in_file_order(*house);
  }
  set_lines_indent_and_x_from_tab(document, all, step);
}

}  // namespace

void voice_indent(CanvasDocument& document, const QList<LinePtr>& lines) {
  shift_with_houses(document, lines, 4);
}

void voice_dedent(CanvasDocument& document, const QList<LinePtr>& lines) {
  shift_with_houses(document, lines, -4);
}

void set_lines_indent_and_x_from_tab(CanvasDocument& document, const QList<LinePtr>& lines,
                                     int step) {
  QSet<const CodeLine*> seen;
  for (const LinePtr& line : lines) {
    if (seen.contains(line.get())) continue;
    seen.insert(line.get());
    // Among others an empty line would only get blanks at its end.
    if (lines.size() > 1 && line->source().isEmpty()) continue;
    document.set_indent(line, line->indent() + step);
  }
}

void set_lines_indent_and_x_from_tab(CanvasDocument& document, const QList<LinePtr>& lines,
                                     const QList<LineIndentation>& indentations) {
  for (qsizetype i = 0; i < std::min(lines.size(), indentations.size()); ++i) {
    document.set_white_space(lines[i], indentations[i].white_space);
    lines[i]->x = indentations[i].x;
  }
}

QString remove_gongyou_space_before_lines(const QString& text) {
  QStringList lines = text.split('\n');
  std::optional<QString> common;
  for (const QString& line : lines) {
    if (is_blank(line)) continue;
    const QString white_space = line.first(indentation_length(line));
    if (!common) common = white_space;
    const auto end =
        std::mismatch(common->begin(), common->end(), white_space.begin(), white_space.end());
    common->truncate(end.first - common->begin());
  }
  for (QString& line : lines) {
    // Blank lines may have less.
    const qsizetype length = std::min(common.value_or(QString()).size(), indentation_length(line));
    line.remove(0, length);
  }
  return lines.join('\n');
}
