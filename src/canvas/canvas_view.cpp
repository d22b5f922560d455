#include "canvas/canvas_view.h"

#include <QGraphicsEffect>
#include <QLabel>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>

#include "base/geometry.h"
#include "canvas/canvas_scene.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/items/code_line_item.h"
#include "canvas/marks/syntax_tips.h"

namespace {

constexpr int tip_label_width = 100;

// The ground of a label that lies over code.
class InkPlate : public QGraphicsEffect {
 public:
  using QGraphicsEffect::QGraphicsEffect;
  QRectF boundingRectFor(const QRectF& source) const override {
    return source.adjusted(-6, -2, 6, 2);
  }

 protected:
  void draw(QPainter* painter) override {
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(QColor(ink_color));
    painter->drawRoundedRect(boundingRectFor(sourceBoundingRect()), 4, 4);
    painter->restore();
    drawSource(painter);
  }
};

}  // namespace

CanvasView::CanvasView(CanvasHost& host, QWidget* parent)
    : SceneView(parent), host_(host), tip_label_(new QLabel(viewport())) {
  tip_label_->setStyleSheet("background-color: transparent;");
  tip_label_->setGraphicsEffect(new InkPlate(tip_label_));
  tip_label_->hide();  // until a check has looked
  setFocus();
}

std::optional<bool> CanvasView::jump_to_item_line(CanvasItem& item) {
  CanvasScene* scene = canvas_scene();
  if (!scene) return {};
  jump_to_item(item);
  scene->add_line_to_past_line_list(scene->upitem(item));
  return false;
}

void CanvasView::jump_to_item(CanvasItem& item) {
  if (!canvas_scene()) return;
  const QScopedValueRollback asked(is_asked_to_move_, true);
  ensureVisible(&item.graphics());
  canvas_scene()->update();
}

bool CanvasView::is_item_visible(const CanvasItem& item) const {
  return visible_scene_rect().contains(item.Rect());
}

bool CanvasView::point_is_in_view(double x, double y) const {
  return visible_scene_rect().contains(x, y);
}

bool CanvasView::is_view_position_visible(const QPointF& view_pos) const {
  return viewport()->rect().contains(make_int_point(view_pos.x(), view_pos.y()));
}

bool CanvasView::point_in_center_aera(const QPoint& point) const {
  return (point - viewport()->rect().center()).manhattanLength() <= 300;
}

void CanvasView::update_visible_region() {
  if (!fix_pos) viewport()->update();
}

void CanvasView::set_verticalScroll_value(int posh) {
  if (fix_pos) return;
  const QScopedValueRollback asked(is_asked_to_move_, true);
  QScrollBar* bar = verticalScrollBar();
  bar->setValue(posh);
  if (bar->value() < bar->maximum()) return;
  host_.show_message(host_.window(), {"Bottom!", "已到底部！"}, 1500);
}

void CanvasView::moveViewUp_half(int xiangshang) {
  moveViewDown_h(-(viewport()->height() / 3) * xiangshang);
}

void CanvasView::moveViewDown_h(int h) {
  set_verticalScroll_value(verticalScrollBar()->value() + h);
}

int CanvasView::find_the_first_row_in_view() const {
  if (!canvas_scene()) return 0;
  const CanvasGrid& grid = *canvas_scene()->document().canvas_whole_grid();
  const auto way_to = [&](const std::shared_ptr<GridRow>& row) {
    const double top = grid.top() + grid.top_of(*row) + text_drop;
    return mapFromScene(0, top).y();
  };
  const auto row = std::ranges::upper_bound(grid.list0(), 0, {}, way_to);
  const int way = row == grid.list0().end() ? 0 : way_to(*row);
  return way <= viewport()->height() ? way : 0;
}

void CanvasView::moveViewLeft_half(int xiangzuo) {
  const QScopedValueRollback asked(is_asked_to_move_, true);
  QScrollBar* bar = horizontalScrollBar();
  bar->setValue(bar->value() - viewport()->width() / 3 * xiangzuo);
}

void CanvasView::go_back_view_pos_y() {
  if (!fix_pos) SceneView::go_back_view_pos_y();
}

void CanvasView::voice_fangda(bool fangda, double beishu) {
  // The text cursor keeps its place, or the code could go out of sight.
  const CanvasCodeLineItem* item = canvas_scene() ? canvas_scene()->item_in_edit() : nullptr;
  const QPoint cursor =
      item ? viewport()->mapFromGlobal(item->cursor_rect_on_screen().center()) : QPoint(-1, -1);
  const QRect room = viewport()->rect();
  zoom_step(room.contains(cursor) ? cursor : room.center(), fangda, beishu);
}

void CanvasView::keep_mouse_pos_fangda(const QPointF& cursor_point, double scale_factor,
                                       bool fangda) {
  zoom(cursor_point, fangda ? 1 + scale_factor : 1 / zoom_factor);
  update_tips_label();
}

void CanvasView::show_tips_and_err() { show_counts(host_.voice_input().edits_code() ? "()" : ""); }

void CanvasView::update_tips_label() { show_counts({}); }

void CanvasView::show_counts(const QString& mark) {
  const CanvasScene* scene = canvas_scene();
  if (!scene || scene->kind() == CanvasKind::AiArea) return;
  const qsizetype tip_count = scene->syntax_tips().tip_info_lines.size();
  const qsizetype error_count = scene->syntax_tips().err_info_lines.size();
  const UiText text = error_count
                          ? ui_text("tips: %1, <span style='color: #ff7b6b;'>err: %2</span>",
                                    "提示: %1, <span style='color: #ff7b6b;'>错误: %2</span>")
                          : ui_text("tips: %1, err: %2", "提示: %1, 错误: %2");
  tip_label_->setText(mark + text.in(host_.state.language).arg(tip_count).arg(error_count));
  tip_label_->adjustSize();
  place_tip_label();
  tip_label_->show();
}

void CanvasView::place_tip_label() {
  const int width = std::max(tip_label_width, tip_label_->width() + 6);
  tip_label_->move(viewport()->width() - width, viewport()->height() - tip_label_->height() - 5);
}

bool CanvasView::is_in_bottom_right_corner(const QPoint& place) const {
  return place.x() >= viewport()->width() - tip_label_width &&
         place.y() >= viewport()->height() - 20;
}

void CanvasView::resizeEvent(QResizeEvent* event) {
  CanvasScene* scene = canvas_scene();
  const bool is_ai_area = scene && scene->kind() == CanvasKind::AiArea;
  const bool is_at_end = verticalScrollBar()->value() == verticalScrollBar()->maximum();
  SceneView::resizeEvent(event);
  // A note above a conversation would cover its last question.
  if (is_ai_area && is_at_end) verticalScrollBar()->setValue(verticalScrollBar()->maximum());
  place_tip_label();
  // The others leave the numbers of lines to the canvas in use.
  if (scene && (is_ai_area || scene->main_window().get_non_folder_the_last_paint_scene() == scene))
    scene->update_view_blank_when_move();
}

void CanvasView::scrollContentsBy(int dx, int dy) {
  SceneView::scrollContentsBy(dx, dy);
  place_tip_label();  // the toolkit moves it with the picture
}
