#include "canvas/marks/conversation_painter.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/drawing/painting.h"
#include "canvas/marks/scene_marks.h"

namespace {

constexpr double talk_margin = 16;  // left and right of bars and sheets
constexpr double sheet_corner = 5;

bool is_on_sheet(const CodeLine& line) {
  return is_fence(line.talk_line()) || line.talk_line() == TalkLine::Code ||
         line.talk_line() == TalkLine::OtherCode;
}

bool begins_sheet(const CodeLine& line) {
  return line.talk_line() == TalkLine::Fence || line.talk_line() == TalkLine::OtherFence;
}

// Of the code whose first and last line in sight these are. Where it goes on, so does the sheet.
void draw_sheet_of_code(const CanvasScene& scene, QPainter& painter, const CodeLine& first,
                        const CodeLine& last) {
  const bool is_last = last.talk_line() == TalkLine::FenceEnd ||
                       last.place() + 1 == scene.document().item_line_list_as_codelineno().size();
  const double top = row_of(first).top() - (begins_sheet(first) ? 0 : 2 * sheet_corner);
  const double bottom = row_of(last).bottom() + (is_last ? 0 : 2 * sheet_corner);
  const double right = scene.sceneRect().right() - talk_margin;
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(sheet_color));
  painter.drawRoundedRect(QRectF(QPointF(talk_margin, top), QPointF(right, bottom)), sheet_corner,
                          sheet_corner);
}

void draw_sheets(const CanvasScene& scene, QPainter& painter, const QList<CodeLine*>& lines) {
  const CodeLine* first = nullptr;
  for (qsizetype i = 0; i < lines.size(); ++i) {
    if (!is_on_sheet(*lines[i])) continue;
    if (!first) first = lines[i];
    const CodeLine* next = lines.value(i + 1);
    if (next && is_on_sheet(*next) && !begins_sheet(*next)) continue;
    draw_sheet_of_code(scene, painter, *first, *lines[i]);
    first = nullptr;
  }
}

// Blank lines below a question don't belong to it.
bool has_question_from(const QList<LinePtr>& lines, int place) {
  while (place < lines.size() && lines[place]->text_find().isEmpty()) ++place;
  return place < lines.size() && lines[place]->talk_line() == TalkLine::Question;
}

void draw_question_bar(const CanvasScene& scene, QPainter& painter, const QList<CodeLine*>& lines) {
  const double width = at_least(2, painter);
  painter.setRenderHint(QPainter::Antialiasing, false);
  for (const CodeLine* line : lines) {
    if (line->talk_line() != TalkLine::Question) continue;
    if (!has_question_from(scene.document().item_line_list_as_codelineno(), line->place()))
      continue;
    const QRectF row = row_of(*line);
    painter.fillRect(QRectF(talk_margin, row.top(), width, row.height()), QColor(accent_color));
  }
  painter.setRenderHint(QPainter::Antialiasing);
}

void draw_empty_text(const CanvasView& view, QPainter& painter) {
  constexpr int margin = 30;
  painter.save();
  painter.resetTransform();
  painter.setPen(QColor(muted_text_color));
  painter.drawText(view.viewport()->rect().adjusted(margin, 0, -margin, 0),
                   Qt::AlignCenter | Qt::TextWordWrap, view.empty_text);
  painter.restore();
}

// Items draw their text themselves as long as it can be read.
void add_talk_line(CodePainter& code, const CodeLine& line) {
  const QPointF place(line.left(), line.top());
  if (!code.shows_bars() && LineItems::shows_text(line)) return;
  if (line.talk_line() == TalkLine::Code)
    code.add_code(place, line.text_find(), line.lexer_state());
  else if (!is_fence(line.talk_line()))
    code.add_text(place, line.text_find(), talk_color(line.talk_line()));
  else if (begins_sheet(line))
    code.add_text(place, fence_language(line.text_find()), talk_color(line.talk_line()),
                  CodeFont::Small);
}

}  // namespace

void draw_conversation(CanvasScene& scene, QPainter& painter, const QRectF& exposed) {
  const CanvasDocument& document = scene.document();
  const QList<LinePtr>& all = document.item_line_list_as_codelineno();
  if (all.isEmpty() || (all.size() == 1 && all[0]->source().isEmpty()))
    draw_empty_text(*scene.first_canvas_view(), painter);

  CodePainter code(painter, exposed);
  QList<CodeLine*> lines = lines_in(*document.canvas_whole_grid(), code.reach());
  lines.removeIf([](const CodeLine* line) { return line->kind() == CodeLine::Kind::Name; });
  draw_sheets(scene, painter, lines);
  scene.marks().draw_rows(painter, lines);
  draw_question_bar(scene, painter, lines);
  scene.marks().draw_under(painter, code, lines);
  for (const CodeLine* line : lines) add_talk_line(code, *line);
  code.draw();
}
