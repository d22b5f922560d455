#include "canvas/marks/line_labels.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/editing/line_placer.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/suggested_text.h"
#include "canvas/widgets/spoken_labels.h"

namespace {

// Those whose text is in sight, from the top. A name only while a function can go beside it.
QList<CodeLine*> lines_to_label(const CanvasGrid& grid, const QRectF& visible, bool has_names) {
  struct SeenLine {
    double top;
    double left;
    CodeLine* line;
    auto operator<=>(const SeenLine&) const = default;
  };
  QList<SeenLine> seen;
  for (CodeLine* line : lines_in(grid, visible)) {
    const bool is_name = line->kind() == CodeLine::Kind::Name;
    if ((is_name && !(has_names && line->line_mapping())) || line->text_find().isEmpty()) continue;
    const SeenLine place{line->top(), line->left(), line};
    const double middle = place.top + text_drop + line->h / 2;
    if (visible.top() <= middle && middle <= visible.bottom() &&
        place.left + line->w >= visible.left() && place.left <= visible.right())
      seen += place;
  }
  std::ranges::sort(seen);
  QList<CodeLine*> lines;
  for (const SeenLine& place : seen.first(std::min<qsizetype>(seen.size(), label_places)))
    lines += place.line;
  return lines;
}

}  // namespace

void LineLabels::renew() {
  // Canvases that were never shown leave the labels to the one in sight.
  if (scene_.kind() == CanvasKind::AiArea || !scene_.draw_whole_grid) return;
  const CanvasView& view = *scene_.first_canvas_view();
  QList<CodeLine*> lines;
  if (!CodePainter::shows_bars(view.transform().m11() * view.devicePixelRatioF()))
    lines = lines_to_label(*scene_.document().canvas_whole_grid(), view.visible_scene_rect(),
                           scene_.placer().in_moving_house);
  lines_.clear();
  for (CodeLine* line : lines) {
    while (!is_for_lines(label_at(int(lines_.size())))) lines_ += nullptr;
    if (lines_.size() >= label_places) break;
    lines_ += shared(*line);
  }
  scene_.main_window().voice_input().set_voice_choose_lines_list(lines_);
}

// Another canvas may have taken the numbers over.
bool LineLabels::are_shown() const {
  using enum VoiceInput::Numbered;
  const VoiceInput& voice = scene_.main_window().voice_input();
  const VoiceInput::Numbered numbered = voice.numbered();
  return (numbered == Lines || numbered == LinesAndPlaces) && !lines_.isEmpty() &&
         voice.voice_choose_lines_list() == lines_;
}

void LineLabels::follow(const LinePtr& chosen) {
  const QList<Label> now = labels(chosen);
  update_where_different(drawn_, now);
  update_where_different(now, drawn_);
}

void LineLabels::update_where_different(const QList<Label>& labels, const QList<Label>& others) {
  constexpr double margin = 4;  // a frame can be higher than its row
  for (const Label& label : labels) {
    if (!others.contains(label)) scene_.update(label.number.room.adjusted(0, -margin, 0, margin));
  }
}

QList<LineLabels::Label> LineLabels::labels(const LinePtr& chosen) const {
  const LinePtr chosen_in_file = chosen ? line_in_file(chosen) : nullptr;
  QList<Label> labels;
  for (int place = 0; place < lines_.size(); ++place) {
    const LinePtr& line = lines_[place];
    if (!is_on_canvas(line)) continue;
    const double text_end = line->right() + suggestion_width(scene_, *line);
    labels += {{label_at(place), text_end, line->top(), line->h, *scene_.first_canvas_view()},
               line == chosen_in_file};
  }
  return labels;
}

void LineLabels::draw(QPainter& painter, const QRectF& exposed, const LinePtr& chosen) {
  CodePainter code(painter, exposed);
  painter.save();
  drawn_ = labels(chosen);
  for (const auto& [number, is_chosen] : std::as_const(drawn_))
    is_chosen ? number.draw(painter, code, accent_color, accent_color) : number.draw(painter, code);
  painter.restore();
  code.draw();
}
