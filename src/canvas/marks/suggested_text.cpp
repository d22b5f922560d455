#include "canvas/marks/suggested_text.h"

#include <QTextCursor>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/completion/repeated_end.h"
#include "canvas/document/indent_lines.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/scene_compare.h"

namespace {

constexpr double plate_margin = 6;
constexpr QRgb plate_edge_color = 0xff6a6e72;
constexpr double shadow_opacities[] = {0.35, 0.23, 0.14, 0.07};  // from the plate down

double width_of(QStringView text) { return CodeMetrics::of().x_of(text, text.size()); }

double width_of(const QStringList& texts) {
  double width = 0;
  for (const QString& text : texts) width = std::max(width, width_of(text));
  return width;
}

struct Suggestion {
  LinePtr line;
  int cursor;       // in the line
  QString in_line;  // behind the cursor
  int rest;         // where that begins in the line which stands behind the suggestion
  QStringList below;
};

// An answer can be endless: this is as much as a large screen has room for.
QStringList first_lines(QStringView text) {
  constexpr int most_lines = 250;
  constexpr int longest = 1000;
  QStringList lines;
  for (const QStringView line : QStringTokenizer(text, u'\n')) {
    if (lines.size() == most_lines) {
      lines.last() += u'…';
      break;
    }
    QString shown = first_characters(line, longest);
    if (shown.size() < line.size()) shown += u'…';
    lines += shown.replace('\t', "    ");
  }
  while (lines.size() > 1 && is_blank(lines.last())) lines.removeLast();
  return lines;
}

std::optional<Suggestion> shown_suggestion(const CanvasScene& scene) {
  const CanvasCodeLineItem* item = scene.edit().activeTextItem;
  const LinePtr line = item ? item->line_belongto.lock() : nullptr;
  if (!scene.suggestion().is_shown() || !is_on_canvas(line)) return {};
  const int size = int(line->text_find().size());
  const int cursor = item->get_pos_of_self(line).second + item->textCursor().position();
  Suggestion suggestion{
      line, std::min(cursor, size), {}, size, first_lines(scene.suggestion().super_completion())};
  suggestion.in_line = suggestion.below.takeFirst();
  suggestion.rest -=
      int(kept_behind_suggestion(*line, suggestion.cursor, suggestion.in_line).size());
  return suggestion;
}

// By how much the rest of the line gives way.
double added_width(const Suggestion& suggestion) {
  const CodeLine& line = *suggestion.line;
  return x_in_line(line, suggestion.cursor) + width_of(suggestion.in_line) -
         x_in_line(line, suggestion.rest);
}

// From the text cursor to the new end of the line, which can be outside of the sheet.
QRectF place_in_line(const Suggestion& suggestion) {
  constexpr double cursor_width = 1;
  const CodeLine& line = *suggestion.line;
  const double margin = suggestion.in_line.isEmpty() ? cursor_width : plate_margin;
  QRectF ground = row_of(line);
  ground.setLeft(x_in_line(line, suggestion.cursor) + cursor_width);
  ground.setRight(x_in_line(line, -1) + added_width(suggestion) + margin);
  return ground;
}

const LineColumn& column_below(const CodeLine& line) {
  return line.kind() == CodeLine::Kind::Name ? *line.house()->list0().first()
                                             : static_cast<LineColumn&>(*line.upitem());
}

// Where a line without indentation begins.
double left_of_file(const LineColumn& column) {
  return column.left() - column.edge * CodeMetrics::of().advance();
}

// At least as wide as the rows that it hides, or half lines would stick out. Without further lines
// it is empty.
QRectF plate_of(const Suggestion& suggestion) {
  const QRectF row = row_of(*suggestion.line);
  const LineColumn& column = column_below(*suggestion.line);
  QRectF plate = row_of(*column.list0().first());
  plate.moveTop(row.bottom());
  const double file = left_of_file(column);
  const double text_start = file + width_of(gongyou_space_before_lines(suggestion.below));
  const double text_end = file + width_of(suggestion.below);
  plate.setLeft(std::min(plate.left(), text_start - plate_margin));
  plate.setRight(std::max({plate.right(), text_end + plate_margin, place_in_line(suggestion).right()}));
  double height = 0;
  for (const QString& text : suggestion.below) height += CodeMetrics::of().size(text).height();
  plate.setHeight(height);
  return plate;
}

// With an edge wherever it is not in the row.
void draw_plates(QPainter& painter, const Suggestion& suggestion) {
  const auto fill = [&painter](const QRectF& rect, QRgb color) {
    if (rect.isValid()) painter.fillRect(rect, QColor(color));
  };
  const QRectF row = row_of(*suggestion.line);
  const QRectF in_line = place_in_line(suggestion);
  const QRectF beside(row.topRight(), in_line.bottomRight());
  const QRectF plate = plate_of(suggestion);
  const bool has_plate = plate.isValid();
  const double edge = 1 / std::min(1.0, painter.worldTransform().m11());
  fill(beside, plate_edge_color);
  fill(plate, plate_edge_color);
  fill(plate.adjusted(edge, edge, -edge, -edge), current_row_color);
  fill(beside.adjusted(0, edge, -edge, has_plate ? edge : -edge), current_row_color);
  fill(in_line & row, current_row_color);
  if (!has_plate) return;
  QRectF open_edge = row & plate.adjusted(edge, -edge, -edge, 0);
  open_edge.moveTop(plate.top());
  open_edge.setHeight(edge);
  fill(open_edge, current_row_color);
  QRectF shadow(plate.bottomLeft(), QSizeF(plate.width(), 1));
  for (const double opacity : shadow_opacities) {
    painter.fillRect(shadow, QColor::fromRgbF(0, 0, 0, float(opacity)));
    shadow.translate(0, 1);
  }
}

void draw_in_line(QPainter& painter, const QRectF& exposed, const Suggestion& suggestion) {
  const CodeLine& line = *suggestion.line;
  const double x = x_in_line(line, suggestion.cursor);
  CodePainter code(painter, exposed);
  QRectF rest = place_in_line(suggestion);
  rest.setLeft(x + width_of(suggestion.in_line));
  painter.save();
  painter.setClipRect(rest, Qt::IntersectClip);
  code.add_code({line.left() + added_width(suggestion), line.top()}, line.text_find(),
                line.lexer_state());
  code.draw();
  painter.restore();
  code.add_text({x, line.top()}, suggestion.in_line, muted_text_color);
  code.draw();
}

// Where the lines would stand, over what stands there now.
void draw_below(QPainter& painter, const QRectF& exposed, const Suggestion& suggestion) {
  CodePainter code(painter, exposed);
  const CodeLine& line = *suggestion.line;
  QPointF place(left_of_file(column_below(line)), line.top() + line.h);
  for (const QString& text : suggestion.below) {
    const double height = CodeMetrics::of().size(text).height();
    if (place.y() <= code.reach().bottom() && place.y() + height >= code.reach().top())
      code.add_text(place, text, muted_text_color);
    place.ry() += height;
  }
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
  const auto suggestion = shown_suggestion(scene);
  return suggestion && suggestion->line.get() == &line ? added_width(*suggestion) : 0;
}

QList<SuggestedPart> parts_of_suggestion(const CanvasScene& scene) {
  const auto suggestion = shown_suggestion(scene);
  if (!suggestion) return {};
  const QString rest = suggestion->line->text_find().sliced(suggestion->rest).toString();
  QList<SuggestedPart> parts = {{place_in_line(*suggestion), {suggestion->in_line, rest}}};
  if (suggestion->below.isEmpty()) return parts;
  constexpr QMarginsF shadow(0, 0, 0, std::size(shadow_opacities));
  return parts << SuggestedPart{plate_of(*suggestion) + shadow, suggestion->below};
}

void draw_suggestion(const CanvasScene& scene, QPainter& painter, const QRectF& exposed) {
  const auto suggestion = shown_suggestion(scene);
  if (!suggestion) return;
  draw_plates(painter, *suggestion);
  draw_below(painter, exposed, *suggestion);
  draw_in_line(painter, exposed, *suggestion);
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
