#include "canvas/marks/suggested_text.h"

#include <QTextCursor>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/indent_lines.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/scene_compare.h"

namespace {

constexpr double plate_margin = 6;

double width_of(QStringView text) { return CodeMetrics::of().x_of(text, text.size()); }

double width_of(const QStringList& texts) {
  double width = 0;
  for (const QString& text : texts) width = std::max(width, width_of(text));
  return width;
}

const CanvasCodeLineItem* item_with_suggestion(const CanvasScene& scene) {
  const CanvasCodeLineItem* item = scene.edit().activeTextItem;
  const bool is_shown =
      item && scene.suggestion().is_shown() && is_on_canvas(item->line_belongto.lock());
  return is_shown ? item : nullptr;
}

QStringList lines_of_suggestion(const CanvasScene& scene) {
  QString text = with_line_feeds(scene.suggestion().super_completion());
  return text.replace('\t', "    ").split('\n');
}

// The text behind the cursor gives way to the suggestion.
void draw_inside_line(QPainter& painter, const QRectF& exposed, const CodeLine& line, int cursor,
                      const QString& suggestion) {
  const QRectF row = row_of(line);
  const double x = x_in_line(line, cursor);
  const double width = width_of(suggestion);
  CodePainter code(painter, exposed);
  if (cursor < line.text_find().size() && width > 0) {
    constexpr double cursor_width = 1;
    QRectF behind(x + cursor_width, row.top(), line.right() + width - x, row.height());
    painter.fillRect(behind, QColor(current_row_color));
    behind.setLeft(x + width);
    painter.save();
    painter.setClipRect(behind, Qt::IntersectClip);
    code.add_code({line.left() + width, line.top()}, line.text_find(), line.lexer_state());
    code.draw();
    painter.restore();
  }
  code.add_text({x, line.top()}, suggestion, muted_text_color);
  code.draw();
}

// Where they would stand, over what stands there now.
void draw_below_line(QPainter& painter, const QRectF& exposed, const CodeLine& line,
                     const QStringList& suggestion) {
  const QString shifted = remove_gongyou_space_before_lines(suggestion.join('\n'));
  const double width = width_of(shifted.split('\n'));
  const double indentation = width_of(suggestion) - width;
  const double x = line.left() - line.indent() * CodeMetrics::of().advance();
  const QRectF plate(x + indentation - plate_margin, row_of(line).bottom(),
                     width + 2 * plate_margin, suggestion.size() * line.h);
  painter.setPen(QColor(edge_color));
  painter.setBrush(QColor(sheet_color));
  painter.drawRect(plate);
  CodePainter code(painter, exposed);
  for (int i = 0; i < suggestion.size(); ++i)
    code.add_text({x, line.top() + (i + 1) * line.h}, suggestion[i], muted_text_color);
  code.draw();
}

// Right of the old lines that the new ones stand beside.
double left_of_new_lines(const CodeLine& line, qsizetype count) {
  constexpr double gap = 48;  // a label fits in
  double right = line.right();
  if (const auto column = std::dynamic_pointer_cast<LineColumn>(line.upitem())) {
    const auto top_of = [&column](const LinePtr& other) { return column->top_of(*other); };
    const double top = column->top_of(line);
    auto covered = std::ranges::lower_bound(column->list0(), top, {}, top_of);
    for (; covered != column->list0().end() && top_of(*covered) < top + count * line.h; ++covered)
      right = std::max(right, (*covered)->right());
  }
  return right + gap;
}

}  // namespace

double suggestion_width(const CanvasScene& scene, const CodeLine& line) {
  const CanvasCodeLineItem* item = item_with_suggestion(scene);
  if (!item || item->line_belongto.lock().get() != &line) return 0;
  return width_of(lines_of_suggestion(scene).first());
}

void draw_suggestion(const CanvasScene& scene, QPainter& painter, const QRectF& exposed) {
  const CanvasCodeLineItem* item = item_with_suggestion(scene);
  if (!item) return;
  const LinePtr line = item->line_belongto.lock();
  const int cursor = item->get_pos_of_self().second + item->textCursor().position();
  QStringList suggestion = lines_of_suggestion(scene);
  draw_inside_line(painter, exposed, *line, cursor, suggestion.takeFirst());
  while (!suggestion.isEmpty() && is_blank(suggestion.last())) suggestion.removeLast();
  if (!suggestion.isEmpty()) draw_below_line(painter, exposed, *line, suggestion);
}

void draw_new_lines(const CanvasScene& scene, QPainter& painter, const QRectF& exposed) {
  const LinePtr& line = scene.compare().compare_info_line;
  const QStringList& lines = scene.compare().compare_lines;
  constexpr int heading_lines = 2;  // before the code
  if (!is_on_canvas(line) || lines.size() <= heading_lines) return;
  const QStringList texts =
      remove_gongyou_space_before_lines(lines.mid(heading_lines).join('\n')).split('\n');
  const double sign_width = 2 * CodeMetrics::of().advance();
  const double x = left_of_new_lines(*line, texts.size());
  const QRectF plate(x, row_of(*line).top(), width_of(texts) + sign_width + 2 * plate_margin,
                     texts.size() * line->h);
  painter.fillRect(plate, QColor(new_line_color));
  CodePainter code(painter, exposed);
  LexerState state;
  QPointF place(x + plate_margin, line->top());
  for (const QString& text : texts) {
    code.add_text(place, u"+", executed_color);
    code.add_code(place + QPointF(sign_width, 0), text, state);
    state = tokenize_line(text, state).end;
    place.ry() += line->h;
  }
  code.draw();
}
