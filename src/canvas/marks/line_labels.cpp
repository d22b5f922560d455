#include "canvas/marks/line_labels.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/suggested_text.h"
#include "canvas/widgets/spoken_labels.h"

namespace {

// Those whose text is in sight, from the top.
QList<CodeLine*> lines_to_label(const CanvasGrid& grid, const QRectF& visible) {
  struct SeenLine {
    double top;
    double left;
    CodeLine* line;
    auto operator<=>(const SeenLine&) const = default;
  };
  QList<SeenLine> seen;
  for (CodeLine* line : lines_in(grid, visible)) {
    if (line->kind() == CodeLine::Kind::Name || line->text_find().isEmpty()) continue;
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
  const QList<CodeLine*> lines = lines_to_label(*scene_.document().canvas_whole_grid(),
                                                scene_.first_canvas_view()->visible_scene_rect());
  lines_.clear();
  for (CodeLine* line : lines) {
    while (!is_for_lines(label_at(int(lines_.size())))) lines_ += nullptr;
    if (lines_.size() >= label_places) break;
    lines_ += std::static_pointer_cast<CodeLine>(line->shared_from_this());
  }
  VoiceInput& voice = scene_.main_window().voice_input();
  voice.set_voice_choose_lines_list(lines_);
  if (!voice.vosk_ready()) return;
  const QList<Label> before = std::exchange(shown_, labels());
  update_where_different(before, shown_);
  update_where_different(shown_, before);
}

void LineLabels::update_where_different(const QList<Label>& labels, const QList<Label>& others) {
  constexpr double margin = 4;  // a frame can be higher than its row
  for (const Label& label : labels) {
    if (!others.contains(label)) scene_.update(label.room.adjusted(0, -margin, 0, margin));
  }
}

QList<LineLabels::Label> LineLabels::labels() const {
  constexpr double gap = 10;
  constexpr double widest = 22;  // on the screen
  const SceneView& view = *scene_.first_canvas_view();
  const double width = widest / std::min(1.0, view.transform().m11());
  const double last_x = view.visible_scene_rect().right() - width;
  QList<Label> labels;
  for (int place = 0; place < lines_.size(); ++place) {
    const LinePtr& line = lines_[place];
    if (!is_on_canvas(line)) continue;
    const double text_end = line->right() + suggestion_width(scene_, *line);
    const double x = std::min(text_end + gap, last_x);
    labels += {label_at(place), {x, line->top() + text_drop, width, line->h}, x < text_end};
  }
  return labels;
}

void LineLabels::draw(QPainter& painter, const QRectF& exposed) const {
  // Another canvas may have taken the labels over.
  if (scene_.main_window().voice_input().voice_choose_lines_list() != lines_) return;
  CodePainter code(painter, exposed);
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QColor(edge_color));
  for (const Label& label : labels()) {
    if (!label.room.intersects(code.reach())) continue;
    const QString number = QString::number(label.number);
    const QPointF place = label.room.topLeft() + QPointF(4, -4);  // the middle of the row
    const QRectF frame = code.text_rect(place, number, CodeFont::Small).adjusted(-4, -1, 4, 1);
    painter.setBrush(label.lies_over_text ? QBrush(QColor(sheet_color)) : Qt::NoBrush);
    painter.drawRoundedRect(frame, 3, 3);
    code.add_text(place, number, muted_text_color, CodeFont::Small);
  }
  painter.restore();
  code.draw();
}
