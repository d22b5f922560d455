#include "canvas/marks/suggested_text.h"

#include <QTextCursor>

#include "base/python_text.h"
#include "canvas/canvas_scene.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/completion/repeated_end.h"
#include "canvas/document/indent_lines.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/drawing/painting.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/scene_marks.h"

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
  const CodeLine& line;
  QString in_line;
  QString rest;  // what the line keeps behind it
  QStringList below;
  double x = 0;             // of the text cursor
  double added_width = 0;   // by which the rest gives way
  double left_of_file = 0;  // where lines without indentation begin
  QRectF place = {};        // from the text cursor to the new end of the line, maybe off its sheet
  QRectF plate = {};        // of the lines below, if there are any
};

// An answer can be endless: this is as much as a large screen has room for.
QStringList first_lines(QStringView text) {
  constexpr int most_lines = 100;
  constexpr int longest = 1000;
  QStringList lines;
  for (const QStringView line : QStringTokenizer(
           text.first(std::min<qsizetype>(text.size(), most_lines * longest)), u'\n')) {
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

// At least as wide as the rows that it hides, or half lines would stick out.
QRectF plate_of(const Suggestion& suggestion) {
  if (suggestion.below.isEmpty()) return {};
  QRectF plate = row_of(*column_shown_below(suggestion.line).list0().first());
  const double left = width_of(gongyou_space_before_lines(suggestion.below)) - plate_margin;
  const double right = width_of(suggestion.below) + plate_margin;
  plate.setLeft(std::min(plate.left(), suggestion.left_of_file + left));
  plate.setRight(
      std::max({plate.right(), suggestion.left_of_file + right, suggestion.place.right()}));
  plate.moveTop(suggestion.place.bottom());
  double height = 0;
  for (const QString& text : suggestion.below) height += CodeMetrics::of().size(text).height();
  plate.setHeight(height);
  return plate;
}

std::optional<Suggestion> shown_suggestion(const CanvasScene& scene) {
  const CanvasCodeLineItem* item = scene.edit().activeTextItem;
  const LinePtr line = item ? item->line_belongto.lock() : nullptr;
  if (!scene.suggestion().is_shown() || !is_on_canvas(line)) return {};
  constexpr double cursor_width = 1;
  const int size = int(line->text_find().size());
  const int cursor =
      std::min(item->get_pos_of_self(line).second + item->textCursor().position(), size);
  QStringList lines = first_lines(scene.suggestion().super_completion());
  const QString in_line = lines.takeFirst();
  const QString rest = rest_behind_suggestion(*line, cursor, {in_line})
                           .value_or(line->text_find().sliced(cursor).toString());

  Suggestion suggestion{*line, in_line, rest, lines, x_in_line(*line, cursor)};
  const double end = suggestion.x + width_of(in_line);
  suggestion.added_width = end - x_in_line(*line, size - int(rest.size()));
  suggestion.left_of_file = left_of_code_below(*line);
  suggestion.place = row_of(*line);
  suggestion.place.setLeft(suggestion.x + cursor_width);
  suggestion.place.setRight(x_in_line(*line, size) + suggestion.added_width +
                            (in_line.isEmpty() ? cursor_width : plate_margin));
  suggestion.plate = plate_of(suggestion);
  return suggestion;
}

// With an edge wherever they are not in the row.
void draw_plates(QPainter& painter, const Suggestion& suggestion, QRgb row_color) {
  const auto fill = [&painter](const QRectF& rect, QRgb color) {
    if (rect.isValid()) painter.fillRect(rect, QColor(color));
  };
  const QRectF row = row_of(suggestion.line);
  const QRectF beside(row.topRight(), suggestion.place.bottomRight());
  const QRectF& plate = suggestion.plate;
  const double edge = at_least(1, painter);
  fill(beside, plate_edge_color);
  fill(plate, plate_edge_color);
  fill(plate.adjusted(edge, edge, -edge, -edge), current_row_color);
  fill(beside.adjusted(0, edge, -edge, plate.isValid() ? 2 * edge : -edge), current_row_color);
  fill(suggestion.place & row, row_color);
  if (!plate.isValid()) return;
  QRectF open_edge = row & plate.adjusted(edge, -edge, -edge, 0);
  open_edge.moveTop(plate.top());
  open_edge.setHeight(2 * edge);
  fill(open_edge, current_row_color);
  QRectF shadow(plate.bottomLeft(), QSizeF(plate.width(), 1));
  for (const double opacity : shadow_opacities) {
    painter.fillRect(shadow, QColor::fromRgbF(0, 0, 0, float(opacity)));
    shadow.translate(0, 1);
  }
}

void draw_rest(QPainter& painter, CodePainter& code, const Suggestion& suggestion) {
  if (suggestion.rest.isEmpty()) return;
  const CodeLine& line = suggestion.line;
  QRectF place = suggestion.place;
  place.setLeft(suggestion.x + width_of(suggestion.in_line));
  painter.save();
  painter.setClipRect(place, Qt::IntersectClip);
  code.add_code({line.left() + suggestion.added_width, line.top()}, line.text_find(),
                line.lexer_state());
  code.draw();
  painter.restore();
}

// Where the lines would stand, over what stands there now.
void add_lines_below(CodePainter& code, const Suggestion& suggestion) {
  QPointF place(suggestion.left_of_file, suggestion.line.top() + suggestion.line.h);
  for (const QString& text : suggestion.below) {
    if (place.y() > code.reach().bottom()) break;
    const double height = CodeMetrics::of().size(text).height();
    if (place.y() + height >= code.reach().top()) code.add_text(place, text, muted_text_color);
    place.ry() += height;
  }
}

}  // namespace

double suggestion_width(const CanvasScene& scene, const CodeLine& line) {
  const CanvasCodeLineItem* item = scene.edit().activeTextItem;
  if (!item || item->line_belongto.lock().get() != &line) return 0;
  const auto suggestion = shown_suggestion(scene);
  return suggestion ? suggestion->added_width : 0;
}

QList<SuggestedPart> parts_of_suggestion(const CanvasScene& scene) {
  const auto suggestion = shown_suggestion(scene);
  if (!suggestion) return {};
  constexpr QMarginsF shadow(0, 0, 0, std::size(shadow_opacities));
  return {{suggestion->place, {suggestion->in_line, suggestion->rest}},
          {suggestion->plate + shadow, suggestion->below}};
}

void draw_suggestion(const CanvasScene& scene, QPainter& painter, const QRectF& exposed) {
  const auto suggestion = shown_suggestion(scene);
  if (!suggestion) return;
  const bool is_marked = scene.marks().is_shown(suggestion->line);
  draw_plates(painter, *suggestion, is_marked ? match_color : current_row_color);
  CodePainter code(painter, exposed);
  draw_rest(painter, code, *suggestion);
  code.add_text({suggestion->x, suggestion->line.top()}, suggestion->in_line, muted_text_color);
  add_lines_below(code, *suggestion);
  code.draw();
}
