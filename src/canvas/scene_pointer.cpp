#include "canvas/scene_pointer.h"

#include <QGraphicsSceneMouseEvent>
#include <QScrollBar>

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/items/code_line_item.h"
#include "canvas/line_places.h"

namespace {

// Items are only as wide as their text, and lower than a line with a picture. Below its text an
// item would put the cursor at the end.
void aim_at_item(QGraphicsSceneMouseEvent& event, const QList<CanvasItem*>& items) {
  const double x = event.scenePos().x();
  const auto begins_before = [x](const CanvasItem* item) { return item->x_with_offset() <= x; };
  const auto under_pointer = std::find_if(items.rbegin(), items.rend() - 1, begins_before);
  const QRectF room = (*under_pointer)->graphics().sceneBoundingRect();
  event.setScenePos(
      {std::clamp(x, room.left(), std::max(room.left(), room.right() - 1)), room.center().y()});
  event.setWidget(nullptr);  // or the toolkit looks for items at the place on the screen
}

}  // namespace

void ScenePointer::press(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  if (end_what_follows(*event)) return;
  LinePtr line = scene_.line_at(event->scenePos());
  note_press(line, *event);
  if (event->button() == Qt::MiddleButton) return;  // drags the view; a line would take the focus
  line = leave_other_line(line, *event);
  if (line) aim_at_item(*event, scene_.items_of(line));
  without_scrolling(toolkit);
  if (!line) return;
  scene_.posline = line;
  scene_.poshouse = get_house_of_item(*line);
  scene_.poscolumn = std::dynamic_pointer_cast<LineColumn>(line->upitem());
  scene_.update();
}

// Ends the edit of a line before another one gets the press. That may open or close houses, so the
// place of the press moves along with its line.
LinePtr ScenePointer::leave_other_line(LinePtr line, QGraphicsSceneMouseEvent& event) {
  const auto cursor = scene_.edit().text_cursor();
  if (!line || (cursor && cursor->line == line)) return line;
  const QPointF old_place(line->x, line->y);
  scene_.edit().leave();
  if (!is_on_canvas(line)) line = get_another_name_line(*line);
  if (!is_on_canvas(line)) return nullptr;
  event.setScenePos(event.scenePos() + QPointF(line->x, line->y) - old_place);
  for (CanvasItem* item : scene_.items_of(line)) {
    if (item->item_type == CanvasItem::Code && line->codelineno_with_comment() != 0)
      static_cast<CanvasCodeLineItem*>(item)->setTextInteractionFlags(Qt::TextEditorInteraction);
  }
  return line;
}

void ScenePointer::double_click(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  if (event->button() != Qt::LeftButton) return;
  if (const LinePtr line = scene_.line_at(event->scenePos()))
    aim_at_item(*event, scene_.items_of(line));
  without_scrolling(toolkit);
  // The whole line is selected. With the next move the toolkit would select a word of it.
  if (QGraphicsItem* item = scene_.mouseGrabberItem()) item->ungrabMouse();
}

// When all of a long line gets selected, the toolkit wants to show its end. And a view that scrolls
// repeats the last move of the pointer, which can make it scroll again, without an end.
void ScenePointer::without_scrolling(const Toolkit& handle_event) {
  if (std::exchange(handles_event_, true)) return;
  QList<std::pair<QScrollBar*, int>> places;
  for (const QGraphicsView* view : scene_.views()) {
    for (QScrollBar* bar : {view->horizontalScrollBar(), view->verticalScrollBar()})
      places.emplaceBack(bar, bar->value());
  }
  handle_event();
  for (const auto& [bar, place] : places) bar->setValue(place);
  handles_event_ = false;
}

// Columns that are moved by hand.
bool ScenePointer::end_what_follows(const QGraphicsSceneMouseEvent& event) {
  SceneColumns& columns = scene_.columns();
  if (!columns.is_moving() || event.button() == Qt::MiddleButton) return false;
  event.button() == Qt::LeftButton ? columns.keep() : columns.put_back();
  return true;
}

void ScenePointer::note_press(const LinePtr& line, const QGraphicsSceneMouseEvent& event) {
  const bool is_name = line && line->kind() == CodeLine::Kind::Name;
  scene_.activeline = is_name ? nullptr : line;
  scene_.housename_line_atpoint = is_name ? line : nullptr;
  scene_.last_clicked_position = event.scenePos().toPoint();
  scene_.mouse_middle_pressed = event.button() == Qt::MiddleButton;
  if (event.button() != Qt::RightButton) return;
  scene_.right_click_line = line;
  scene_.right_press_position = scene_.last_clicked_position;
}

void ScenePointer::move(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  scene_.mousepos_x = event->scenePos().x();
  scene_.mousepos_y = event->scenePos().y();
  scene_.pos_line_when_move = scene_.line_at(event->scenePos());
  scene_.columns().move_to_pointer(scene_.mousepos_y);
  without_scrolling(toolkit);
}

void ScenePointer::release(QGraphicsSceneMouseEvent*, const Toolkit& toolkit) {
  scene_.mouse_middle_pressed = false;
  toolkit();
}
