#include "canvas/marks/scene_marks.h"

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/drawing/painting.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_selection.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/marks/suggested_text.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/marks/traced_lines.h"
#include "canvas/search/scene_navigation.h"

namespace {

// Of marked text, with the line end when the next line is marked as well.
QRectF ground_of(const HighlightedText::Range& range, bool goes_on) {
  QRectF ground = row_of(*range.line);
  const double left = x_in_line(*range.line, range.start);
  ground.setRight(x_in_line(*range.line, range.end) + (goes_on ? CodeMetrics::of().advance() : 0));
  ground.setLeft(left + 1);  // beside the text cursor
  return ground;
}

void draw_underline(QPainter& painter, const CodeLine& line) {
  const LinePtr header = line.line_mapping();
  const LineRecord* record = find_record(header ? *header : line);
  if (!record || (record->err_info.isEmpty() && record->tip_info.isEmpty())) return;
  const double width = std::min(at_least(2, painter), line.h / 4);
  const double y = row_of(line).bottom() - width / 2;
  const double right = std::max(line.right(), line.left() + CodeMetrics::of().advance());
  draw_tip_mark(painter, {line.left(), y, right, y}, width, !record->err_info.isEmpty());
}

// The lines above and below in the same house.
std::pair<const CodeLine*, const CodeLine*> neighbours_of(const CodeLine& line) {
  if (line.kind() == CodeLine::Kind::Name)
    return {nullptr, line.house()->list0().first()->list0().first().get()};
  const auto column = std::dynamic_pointer_cast<LineColumn>(line.upitem());
  if (!column) return {};
  const CodeLine* name = std::static_pointer_cast<House>(column->upitem())->name_line().get();
  const QList<LinePtr>& lines = column->list0();
  const auto top_of = [&column](const LinePtr& other) { return column->top_of(*other); };
  const auto place = std::ranges::lower_bound(lines, column->top_of(line), {}, top_of);
  const qsizetype index = place - lines.begin();
  return {index > 0 ? lines[index - 1].get() : name,
          index + 1 < lines.size() ? lines[index + 1].get() : nullptr};
}

// Whether it is that line of the file, or the name that a header has besides.
bool stands_for(const CodeLine& line, const LinePtr& in_file) {
  return in_file && (&line == in_file.get() || line.line_mapping() == in_file);
}

// The middle of a line's number, or of the room left of a name.
QPointF symbol_place(const CodeLine& line) {
  const QRectF row = row_of(line);
  const bool is_name = line.kind() == CodeLine::Kind::Name;
  return {row.left() + (is_name ? 8.5 : first_column_dis - 20.5), row.center().y()};
}

void add_number(CodePainter& code, const CodeLine& line, bool is_current) {
  constexpr double gap = 14;
  const QString number = QString::number(line.codelineno_with_comment());
  QPointF place(row_of(line).left() + first_column_dis - gap, line.top());
  place.rx() -= code.text_rect(place, number, CodeFont::Small).width();
  code.add_text(place, number, is_current ? accent_color : muted_text_color, CodeFont::Small);
}

void draw_breakpoint(QPainter& painter) {
  painter.setPen(QColor(breakpoint_edge_color));
  painter.setBrush(QColor(breakpoint_color));
  painter.drawEllipse(QPointF(), 6, 6);
}

void draw_trace_stop(QPainter& painter) {
  painter.setPen(QPen(QColor(note_color), 1.5));
  painter.setBrush(Qt::NoBrush);
  painter.drawPolygon(QPolygonF({{-6, 0}, {0, -6}, {6, 0}, {0, 6}}));
}

void draw_arrow(QPainter& painter) {
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(accent_color));
  painter.drawPolygon(QPolygonF({{-5, -5.5}, {6, 0}, {-5, 5.5}}));
}

void draw_minus(QPainter& painter, double width) {
  painter.fillRect(QRectF(-width / 2, -1, width, 2), QColor(danger_color));
}

// The text of the line is in the voice field and comes back into this frame. It is open at the top,
// where places have numbers.
void draw_fetched(QPainter& painter, const CodeLine& line) {
  const double width = at_least(1, painter);
  const QRectF frame = row_of(line).adjusted(2.5 * width, 0, -width / 2, -width / 2);
  painter.fillRect(frame, QColor(ink_color));
  painter.setPen(QPen(QColor(strong_text_color), width, Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin));
  const QPointF corners[] = {frame.topLeft(), frame.bottomLeft(), frame.bottomRight(),
                             frame.topRight()};
  painter.drawPolyline(corners, int(std::size(corners)));
}

void draw_cursor(QPainter& painter, const LineCursor& cursor, QRgb color, bool has_foot) {
  if (!is_on_canvas(cursor.line)) return;
  const QRectF row = row_of(*cursor.line);
  const double width = at_least(2, painter);
  const double x = x_in_line(*cursor.line, cursor.index);
  painter.fillRect(QRectF(x, row.top() + 2, width, row.height() - 4), QColor(color));
  if (has_foot)
    painter.fillRect(QRectF(x - 1.5 * width, row.bottom() - 1 - width, 4 * width, width),
                     QColor(color));
}

}  // namespace

LinePtr SceneMarks::current_line() const {
  const CanvasCodeLineItem* edited = scene_.edit().in_edit_text_item;
  return edited ? edited->line_belongto.lock() : scene_.posline;
}

void SceneMarks::renew_labels() {
  labels_.renew();
  follow_labels();
}

void SceneMarks::follow_labels() {
  if (!labels_.are_shown()) return;
  labels_.follow(current_line());
  places_.follow();
}

void SceneMarks::draw_rows(QPainter& painter, const QList<CodeLine*>& lines) {
  const LinePtr current = current_line();
  for (const CodeLine* line : lines) draw_row(painter, *line, line == current.get());
}

void SceneMarks::draw_under(QPainter& painter, CodePainter& code, const QList<CodeLine*>& lines) {
  const LinePtr current = current_line();
  const LinePtr fetched = scene_.main_window().voice_input().bianji_line();
  const LinePtr fetched_in_file = fetched ? line_in_file(fetched) : nullptr;
  const bool shows_bars = code.shows_bars();
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);
  for (CodeLine* line : lines) {
    const bool is_current = line == current.get();
    if (stands_for(*line, fetched_in_file)) draw_fetched(painter, *line);
    draw_grounds(painter, *line, code);
    draw_underline(painter, *line);
    if (!scene_.traced_lines().executed_lines.isEmpty()) draw_executed(painter, *line);
    if (!draw_symbols(painter, *line) && has_number(*line, is_current) && !shows_bars)
      add_number(code, *line, is_current);
  }
  painter.restore();
}

size_t SceneMarks::look_of(const CodeLine& line) {
  const bool is_current = &line == current_line().get();
  size_t look = qHashMulti(0, line.source(), line.white_space().size(), line.lexer_state(),
                           line.left(), line.house().get(), line.line_mapping().get(), is_current,
                           has_number(line, is_current) ? line.codelineno_with_comment() : 0);
  for (const SceneSearch::Match& match : matches_.same_words_in(line))
    look = qHashMulti(look, match.start, match.end);
  if (const auto& cursor = scene_.edit().now_cursor_info; cursor && cursor->line.get() == &line)
    look = qHashMulti(look, cursor->index);
  return look;
}

bool SceneMarks::has_number(const CodeLine& line, bool is_current) const {
  return scene_.kind() != CanvasKind::AiArea &&
         (is_current || scene_.main_window().state.always_show_lineno) &&
         line.kind() == CodeLine::Kind::Ordinary && line.codelineno_with_comment() > 0;
}

bool SceneMarks::is_selected(const CodeLine& line) {
  return selected_.contains(scene_.selection().selected_item_lines, line);
}

bool SceneMarks::is_shown(const CodeLine& line) const {
  return &line == scene_.navigation().matched_item_need_show.get() ||
         stands_for(line, scene_.breakpoints().pause_line);
}

void SceneMarks::draw_row(QPainter& painter, const CodeLine& line, bool is_current) {
  const auto fill = [&](QRgb color) { painter.fillRect(row_of(line), QColor(color)); };
  if (is_shown(line)) {
    fill(match_color);
  } else if (compared_.goes_out(line)) {
    fill(old_line_color);
    if (!scene_.selection().is_difference && is_selected(line)) draw_selection_edge(painter, line);
  } else if (is_selected(line)) {
    fill(selected_row_color);
    draw_selection_edge(painter, line);
  } else if (is_current) {
    fill(current_row_color);
  }
  if (!is_current) return;
  QRectF bar = row_of(line);
  bar.setWidth(at_least(2, painter));
  painter.fillRect(bar, QColor(accent_color));
}

// Selected neighbours have one outline.
void SceneMarks::draw_selection_edge(QPainter& painter, const CodeLine& line) {
  const double width = at_least(1, painter);
  const QRectF row = row_of(line);
  const QColor color(selected_edge_color);
  painter.fillRect(QRectF(row.left(), row.top(), width, row.height()), color);
  painter.fillRect(QRectF(row.right() - width, row.top(), width, row.height()), color);
  const auto [above, below] = neighbours_of(line);
  if (!above || !is_selected(*above))
    painter.fillRect(QRectF(row.left(), row.top(), row.width(), width), color);
  if (!below || !is_selected(*below))
    painter.fillRect(QRectF(row.left(), row.bottom() - width, row.width(), width), color);
}

void SceneMarks::draw_grounds(QPainter& painter, CodeLine& line, const CodePainter& code) {
  if (code.shows_bars()) {
    for (const auto& range : highlighted_.find(scene_.highlighted_text().ranges(), line))
      painter.fillRect(ground_of(range, false), scene_.palette().highlight());
  }
  matches_.draw(painter, line, code);
}

void SceneMarks::draw_executed(QPainter& painter, CodeLine& line) {
  const auto executed = scene_.traced_lines().executed_lines.constFind(shared(line));
  if (executed == scene_.traced_lines().executed_lines.cend() || *executed != line.source()) return;
  constexpr double gap = 8;
  QRectF bar = row_of(line);
  bar.setLeft(bar.left() + first_column_dis - gap);
  bar.setWidth(std::max(3.0, at_least(1, painter)));
  painter.fillRect(bar, QColor(executed_color));
}

bool SceneMarks::draw_symbols(QPainter& painter, const CodeLine& line) {
  constexpr double size = 13;
  constexpr double lowest_size = 6;  // on the screen, if the row is as high
  const bool has_arrow = is_shown(line);
  const LinePtr header = line.line_mapping();  // its stops show on the name line, too
  const CodeLine& in_file = header ? *header : line;
  const bool has_breakpoint = breakpoints_.contains(scene_.breakpoints().breakpoint_lines, in_file);
  const bool has_trace_stop =
      trace_stops_.contains(scene_.traced_lines().trace_stop_lines, in_file);
  if (!has_arrow && !has_breakpoint && !has_trace_stop && !compared_.goes_out(line)) return false;
  const double wanted = lowest_size / (size * painter.worldTransform().m11());
  const double growth = std::clamp(wanted, 1.0, std::max(1.0, line.h / size));
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(symbol_place(line));
  painter.scale(growth, growth);
  if (header) painter.scale(0.75, 0.75);  // there is less room
  if (has_breakpoint) draw_breakpoint(painter);
  if (has_trace_stop && !has_arrow) draw_trace_stop(painter);
  if (has_arrow) draw_arrow(painter);
  if (!has_arrow && !has_breakpoint && !has_trace_stop) draw_minus(painter, header ? 7 : 11);
  painter.restore();
  return true;
}

// Like the selection within a line, for which an item draws its letters anew. Pictures shine
// through.
void SceneMarks::draw_highlighted(QPainter& painter, const QRectF& exposed) {
  const QList<HighlightedText::Range>& ranges = scene_.highlighted_text().ranges();
  if (ranges.isEmpty()) return;
  const QPalette palette = scene_.palette();
  CodePainter code(painter, exposed);
  QPainterPath marked;
  for (CodeLine* line : lines_in(*scene_.document().canvas_whole_grid(), code.reach())) {
    for (const HighlightedText::Range& range : highlighted_.find(ranges, *line)) {
      const QRectF ground = ground_of(range, range != ranges.last());
      QColor color = palette.color(QPalette::Highlight);
      if (LineItems::size_with_pictures(*line)) {
        color.setAlphaF(0.6);
      } else {
        marked.addRect(ground);
        code.add_text({line->left(), line->top()}, line->text_find(),
                      palette.color(QPalette::HighlightedText).rgb());
      }
      painter.fillRect(ground, color);
      draw_underline(painter, *line);
    }
  }
  painter.save();
  painter.setClipPath(marked, Qt::IntersectClip);
  code.draw();
  painter.restore();
}

void SceneMarks::draw_over(QPainter& painter, const QRectF& exposed) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing, false);
  const bool shows_bars = CodePainter(painter, exposed).shows_bars();
  if (!shows_bars) {
    draw_highlighted(painter, exposed);
    if (labels_.are_shown()) {
      labels_.draw(painter, exposed, current_line());
      places_.draw(painter, exposed);
    }
  }
  compared_.draw(painter, exposed);
  if (!shows_bars) draw_suggestion(scene_, painter, exposed);
  // The line that has the keyboard shows the toolkit's cursor.
  const CanvasCodeLineItem* edited = scene_.edit().in_edit_text_item;
  const bool has_focus = edited && edited->hasFocus();
  const bool is_in_use = edited || scene_.main_window().voice_input().vosk_ready();
  if (scene_.edit().now_cursor_info && is_in_use &&
      !(has_focus && edited->line_belongto.lock() == scene_.edit().now_cursor_info->line))
    draw_cursor(painter, *scene_.edit().now_cursor_info, accent_color, false);
  if (scene_.edit().fix_cursor_info && scene_.edit().show_guding_line)
    draw_cursor(painter, *scene_.edit().fix_cursor_info, note_color, true);
  painter.restore();
}
