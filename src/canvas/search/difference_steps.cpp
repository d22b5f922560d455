#include "canvas/search/difference_steps.h"

#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QShortcut>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/line_places.h"
#include "canvas/search/scene_compare.h"

DifferenceSteps::DifferenceSteps(CanvasWidget& canvas)
    : canvas_(canvas), compare_(canvas.canvas_scene()->compare()) {
  auto* key = new QShortcut(&canvas);
  key->setKeys({Qt::CTRL | Qt::Key_Return, Qt::CTRL | Qt::Key_Enter});
  key->setContext(Qt::WidgetWithChildrenShortcut);
  key->setAutoRepeat(false);  // each one is to be looked at
  key->setEnabled(compare_.in_compare_content());
  connect(key, &QShortcut::activated, this, &DifferenceSteps::accept_by_key);
  connect(&compare_, &SceneCompare::changed, key,
          [this, key] { key->setEnabled(compare_.in_compare_content()); });
  canvas.canvas_scene()->installEventFilter(this);
}

void DifferenceSteps::accept_by_key() {
  accept();
  has_accepted_last_ = !compare_.in_compare_content();
}

bool DifferenceSteps::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::KeyPress) return take_key(static_cast<QKeyEvent&>(*event));
  const bool is_press = event->type() == QEvent::GraphicsSceneMousePress;
  if (!is_press && event->type() != QEvent::GraphicsSceneMouseDoubleClick) return false;
  return take_press(static_cast<QGraphicsSceneMouseEvent&>(*event));
}

bool DifferenceSteps::take_press(QGraphicsSceneMouseEvent& press) {
  has_accepted_last_ = false;
  if (press.button() == Qt::LeftButton && compare_.covers(press.scenePos())) {
    canvas_.canvas_scene()->edit().leave();  // or what is typed next would change hidden code
    press.accept();
    return true;
  }
  // Or the next "Accept this" would change other code than what was clicked.
  if (press.button() != Qt::MiddleButton && !press.modifiers())
    compare_.show_difference_at(press.scenePos());
  return false;
}

// The shortcut doesn't reach views in other windows. There the key would begin a new line, as it
// would everywhere when it is held too long or pressed more often than there are differences.
bool DifferenceSteps::take_key(const QKeyEvent& key) {
  const bool is_enter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
  if (!is_enter || (key.modifiers() & ~Qt::KeypadModifier) != Qt::ControlModifier) {
    if (key.key() != Qt::Key_Control) has_accepted_last_ = false;
    return false;
  }
  if (!compare_.in_compare_content())
    return has_accepted_last_ && !canvas_.canvas_scene()->suggestion().is_shown();
  if (!key.isAutoRepeat()) accept_by_key();
  return true;
}

void DifferenceSteps::show_first() {
  forget_place();
  compare_.go_to_next_item();
}

void DifferenceSteps::go(int direction) {
  compare_.go_to_next_item(direction);
  note_place();
}

void DifferenceSteps::accept() { accept_by(&SceneCompare::accept_diff_info); }
void DifferenceSteps::accept_all() { accept_by(&SceneCompare::accept_diff_info_all); }

void DifferenceSteps::accept_by(void (SceneCompare::*operation)()) {
  const int old_step = canvas_.undo_stack.index();
  note_place();
  (compare_.*operation)();
  note_place();
  if (canvas_.undo_stack.index() != old_step) emit accepted();
}

void DifferenceSteps::note_place() {
  if (const auto* difference = compare_.shown_difference())
    place_ = {difference->line, std::max(1, difference->line->codelineno_with_comment())};
}

bool DifferenceSteps::enter_place() {
  if (!place_) return false;
  const auto [old_line, number] = *std::exchange(place_, {});
  CanvasScene& scene = *canvas_.canvas_scene();
  const QList<LinePtr>& lines = scene.document().item_line_list_as_codelineno();
  LinePtr line = present_line(old_line);
  if (!can_be_edited(line)) line = lines.value(std::min<qsizetype>(number, lines.size()) - 1);
  // The steps may have led to new code far beside the old, where the line doesn't reach.
  QRectF seen = canvas_.canvas_view()->visible_scene_rect();
  seen.setLeft(std::min(seen.left(), scene.sceneRect().left()));
  if (line && seen.intersects(row_of(*line))) scene.edit().enter({line, 0});
  return true;
}
