#include <QLabel>
#include <QMouseEvent>
#include <QScrollBar>
#include <cmath>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/marks/syntax_tips.h"
#include "canvas/search/scene_navigation.h"

namespace {

constexpr int least_turn = 50;  // of the wheel, before the view moves

}  // namespace

void CanvasView::keyPressEvent(QKeyEvent* event) {
  const DictationTarget& target = host_.dictation_target;
  if (target.text_edit_2_type() == DictationTarget::Voice && target.text_edit_2())
    return target.text_edit_2()->handle_key(event);
  if (held_space_.press(canvas_scene(), *event)) SceneView::keyPressEvent(event);
  if (event->key() == Qt::Key_Space) setDragMode(ScrollHandDrag);
}

void CanvasView::keyReleaseEvent(QKeyEvent* event) {
  SceneView::keyReleaseEvent(event);
  // A key that is held down is released and pressed again and again.
  if (event->key() != Qt::Key_Space || event->isAutoRepeat()) return;
  setDragMode(RubberBandDrag);
  held_space_.release(*event);
}

void CanvasView::focusOutEvent(QFocusEvent* event) {
  SceneView::focusOutEvent(event);
  if (dragMode() != ScrollHandDrag) return;
  setDragMode(RubberBandDrag);  // others see the key's release
  held_space_ = {};
}

void CanvasView::mousePressEvent(QMouseEvent* event) {
  CanvasScene* scene = canvas_scene();
  // The hand takes hold of the canvas also where a line would keep the press for itself.
  const bool takes_hold = dragMode() == ScrollHandDrag && event->button() == Qt::LeftButton;
  if (scene && takes_hold) held_space_.take_back(*scene);
  const bool wants_tips = scene && is_on_tip_label(*event);
  setInteractive(!takes_hold && !wants_tips);
  SceneView::mousePressEvent(event);
  setInteractive(true);
  if (wants_tips) scene->syntax_tips().show_tips_of_syntax();
}

bool CanvasView::is_on_tip_label(const QMouseEvent& event) const {
  const QPoint place = event.position().toPoint();
  return event.button() == Qt::LeftButton && tip_label_->isVisible() &&
         (is_in_bottom_right_corner(place) || tip_label_->geometry().contains(place));
}

// Whoever grabs the canvas twice in a row does not mean the line under the pointer.
void CanvasView::mouseDoubleClickEvent(QMouseEvent* event) {
  const bool is_press = dragMode() == ScrollHandDrag || is_on_tip_label(*event);
  is_press ? mousePressEvent(event) : SceneView::mouseDoubleClickEvent(event);
}

void CanvasView::mouseMoveEvent(QMouseEvent* event) {
  if (CanvasScene* scene = canvas_scene(); scene && !scene->pointer().keypress_pos.isEmpty())
    scene->pointer().keypress_pos += event->position().toPoint();
  SceneView::mouseMoveEvent(event);
  if (event->buttons() == Qt::MiddleButton) show_tips_and_err();
}

void CanvasView::wheelEvent(QWheelEvent* event) {
  host_.clear_all_button_widgets();
  SceneView::wheelEvent(event);
  update_tips_label();
}

void CanvasView::scroll_by_wheel(QWheelEvent* event) {
  const auto [across, down] = event->angleDelta();
  const bool is_across = std::abs(across) > std::abs(down);  // fingers never move quite straight
  int turn = is_across ? across : down;
  int& small_turns = is_across ? small_turns_.rx() : small_turns_.ry();
  if (std::abs(turn) <= least_turn) {  // a touchpad sends many of them
    small_turns += turn;
    if (std::abs(small_turns) <= least_turn) return;
    turn = small_turns;
  }
  small_turns = 0;
  CanvasScene* scene = canvas_scene();
  if (is_across || !scene || scene->kind() == CanvasKind::AiArea ||
      event->position().x() <= viewport()->width() - 100) {
    QScrollBar* bar = is_across ? horizontalScrollBar() : verticalScrollBar();
    const int step = int(3 * std::pow(std::abs(turn), 0.6));
    bar->setValue(bar->value() - (turn > 0 ? step : -step));
    return;
  }
  // Along the right edge the wheel leads through the lines that were edited.
  jump_count_ += turn;
  if (std::abs(jump_count_) < 240) return;
  const int direction = std::exchange(jump_count_, 0) > 0 ? 1 : -1;
  scene->navigation().jump_to_past_edit_line(direction);
}
