#include "canvas/document/indent_lines.h"

#include "base/list_tools.h"
#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_block.h"
#include "canvas/document/line_indentation.h"

namespace {

void shift(CanvasDocument& document, const QList<LinePtr>& lines, int step) {
  const QList<LinePtr> all = lines_of_file(document, lines, Functions::Whole);
  const LineBlock block(all);
  // An empty line shows at the edge of its column, and Tab leads on from there.
  if (step > 0 && all.size() == 1 && all[0]->text_find().isEmpty())
    document.set_white_space(all[0], white_space_for_text(document, *all[0]));
  for (qsizetype i = 0; i < all.size();) {
    const CodeLine& first = *all[i];
    const HousePtr house = first.house();
    const int end = house ? get_end_lineno_of_house(*house) : first.codelineno_with_comment();
    QList<LinePtr> moving;
    for (; i < all.size() && all[i]->codelineno_with_comment() <= end; ++i) {
      // Among others an empty line would only get blanks at its end.
      const bool stays = block.is_text(i) || (all.size() > 1 && all[i]->source().isEmpty());
      if (!stays) moving += all[i];
    }
    // A function goes to the left as far as its header can.
    set_lines_indent_and_x_from_tab(document, moving, std::max(step, -first.indent()));
  }
}

}  // namespace

void voice_indent(CanvasDocument& document, const QList<LinePtr>& lines) {
  shift(document, lines, 4);
}

void voice_dedent(CanvasDocument& document, const QList<LinePtr>& lines) {
  shift(document, lines, -4);
}

void set_lines_indent_and_x_from_tab(CanvasDocument& document, const QList<LinePtr>& lines,
                                     int step) {
  for (const LinePtr& line : unique_in_order(lines))
    document.set_indent(line, line->indent() + step);
}

QString gongyou_space_before_lines(const QStringList& lines) {
  std::optional<QString> common;
  for (const QString& line : lines) {
    if (is_blank(line)) continue;
    const QString white_space = line.first(indentation_length(line));
    if (!common) common = white_space;
    const auto end =
        std::mismatch(common->begin(), common->end(), white_space.begin(), white_space.end());
    common->truncate(end.first - common->begin());
  }
  return common.value_or(QString());
}

QString remove_gongyou_space_before_lines(const QString& text) {
  QStringList lines = text.split('\n');
  const qsizetype common = gongyou_space_before_lines(lines).size();
  // Blank lines may have less.
  for (QString& line : lines) line.remove(0, std::min(common, indentation_length(line)));
  return lines.join('\n');
}
