#include "canvas/editing/scene_pointer.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QGraphicsSceneMouseEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyleHints>
#include <QTextDocument>
#include <cmath>

#include "base/list_tools.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/line_selection.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

namespace {

CanvasItem* item_at(const QList<CanvasItem*>& items, double x) {
  const auto begins_before = [x](const CanvasItem* item) { return item->x_with_offset() <= x; };
  return *std::find_if(items.rbegin(), items.rend() - 1, begins_before);
}

// Items are only as wide as their text, and lower than a line with a picture. Below its text an
// item would put the cursor at the end.
QPointF place_in(const CanvasItem& item, double x) {
  const QRectF room = item.graphics().sceneBoundingRect();
  return {std::clamp(x, room.left(), std::max(room.left(), room.right() - 1)), room.center().y()};
}

void aim_at_item(QGraphicsSceneMouseEvent& event, const QList<CanvasItem*>& items) {
  const double x = event.scenePos().x();
  event.setScenePos(place_in(*item_at(items, x), x));
  event.setWidget(nullptr);  // or the toolkit looks for items at the place on the screen
}

// Beside a sheet the row at that height is meant, however near another sheet is.
double distance(const QRectF& rect, const QPointF& point) {
  constexpr int weight_of_height = 10;
  const double x = std::clamp(point.x(), rect.left(), rect.right());
  const double y = std::clamp(point.y(), rect.top(), rect.bottom());
  return std::hypot(x - point.x(), weight_of_height * (y - point.y()));
}

QGraphicsView* view_of(const QWidget* viewport) {
  return viewport ? qobject_cast<QGraphicsView*>(viewport->parentWidget()) : nullptr;
}

}  // namespace

// A view that scrolls repeats the last move of the pointer, which takes the drag along.
ScenePointer::ScenePointer(CanvasScene& scene) : scene_(scene) {
  constexpr int interval = 30;
  scroll_timer_.setInterval(interval);
  scroll_timer_.callOnTimeout([this] {
    if (!view_) return scroll_timer_.stop();
    for (const auto& [bar, step] : {std::pair(view_->horizontalScrollBar(), beyond_edge_.x()),
                                    std::pair(view_->verticalScrollBar(), beyond_edge_.y())})
      bar->setValue(bar->value() + step);
  });
}

void ScenePointer::press(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  event->accept();  // or the view would draw a box
  const Qt::MouseButton button = event->button();
  right_cancel = false;
  if (is_third_click(*event) || end_what_follows(*event)) return;
  if (button != Qt::MiddleButton) let_go();
  LinePtr line = scene_.line_at(event->scenePos());
  note_press(line, *event);
  if (button == Qt::MiddleButton) return;  // drags the view; a line would take the focus
  scene_.update();                         // marks go, also with a press beside all lines
  // What a comparison has selected doesn't look so, and is not meant.
  if (scene_.selection().is_difference) scene_.selection().clear();
  if (button == Qt::RightButton && !press_right(line, event->scenePos()))
    return scene_.set_posline(line);
  if (button == Qt::RightButton && !line) return;  // the line in edit stays, too
  if (button == Qt::LeftButton) {
    scene_.forget_found_line();
    if (event->modifiers() & (Qt::ControlModifier | Qt::MetaModifier))
      return press_with_control(line, *event);
    if (event->modifiers() & Qt::ShiftModifier) {
      drag_ = Drag::Lines;
      return scene_.set_posline(line);
    }
    scene_.highlighted_text().clear();
    scene_.selection().clear();
    // Beside all lines and on the file's name. What is typed next would be lost.
    if (!can_be_edited(line)) line = line_near(event->scenePos());
  }
  line = leave_other_line(line, *event);
  if (line) aim_at_item(*event, scene_.items_of(line));
  without_scrolling(toolkit);
  event->accept();
  scene_.set_posline(line);
  if (button != Qt::LeftButton) return;
  drag_ = Drag::Text;
  text_start_ = cursor_at(event->scenePos());
  if (line) scene_.main_window().voice_input().backto_daima();
}

// Many click three times to mark a line, which the second click has done.
bool ScenePointer::is_third_click(const QGraphicsSceneMouseEvent& event) {
  const bool is_soon =
      since_double_click_.isValid() &&
      !since_double_click_.hasExpired(QGuiApplication::styleHints()->mouseDoubleClickInterval());
  since_double_click_.invalidate();
  if (!is_soon || event.button() != Qt::LeftButton || event.modifiers()) return false;
  const auto place = cursor_at(event.scenePos());
  return place && scene_.highlighted_text().contains(*place);
}

// Marked text and selected lines stay for the menu; any other line is selected alone. False when
// the items shall not see the press.
bool ScenePointer::press_right(const LinePtr& line, const QPointF& point) {
  const auto place = line ? cursor_at(point) : std::nullopt;
  if (place && scene_.highlighted_text().contains(*place)) return false;
  scene_.highlighted_text().clear();
  if (line && scene_.selection().selected_item_lines.contains(line))
    return !scene_.selection().in_duoxuan;
  scene_.selection().clear();
  if (can_be_edited(line)) scene_.selection().selected_item_lines += line;
  return true;
}

void ScenePointer::press_with_control(LinePtr line, QGraphicsSceneMouseEvent& event) {
  scene_.edit().leave();
  line = present_line(line);
  scene_.highlighted_text().clear();
  scene_.selection().in_duoxuan = true;
  selected_before_ = scene_.selection().selected_item_lines;
  if (can_be_edited(line) && !scene_.selection().selected_item_lines.removeOne(line))
    scene_.selection().selected_item_lines += line;
  scene_.set_posline(line);
  drag_ = Drag::Box;
  if (QGraphicsView* view = view_of(event.widget()))
    view->setDragMode(QGraphicsView::RubberBandDrag);
  event.ignore();  // then the view draws the box
}

// Ends the edit of a line before another one gets the press. That may open or close houses, so the
// place of the press moves along with its line.
LinePtr ScenePointer::leave_other_line(LinePtr line, QGraphicsSceneMouseEvent& event) {
  const auto cursor = scene_.edit().text_cursor();
  if (!line || (cursor && cursor->line == line)) return line;
  const QPointF old_place(line->left(), line->top());
  scene_.edit().leave(line);
  line = present_line(line);
  if (!line) return nullptr;
  event.setScenePos(event.scenePos() + QPointF(line->left(), line->top()) - old_place);
  for (CanvasItem* item : scene_.items_of(line)) {
    if (item->item_type == CanvasItem::Code && line->codelineno_with_comment() != 0)
      static_cast<CanvasCodeLineItem*>(item)->setTextInteractionFlags(Qt::TextEditorInteraction);
  }
  return line;
}

void ScenePointer::double_click(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  const LinePtr line = scene_.line_at(event->scenePos());
  if (!line || event->button() != Qt::LeftButton || event->modifiers())
    return press(event, toolkit);
  aim_at_item(*event, scene_.items_of(line));
  without_scrolling(toolkit);
  // The whole line is selected. With the next move the toolkit would select a word of it.
  if (QGraphicsItem* item = scene_.mouseGrabberItem()) item->ungrabMouse();
  if (scene_.kind() == CanvasKind::AiArea) select_word_at(event->scenePos());
  since_double_click_.start();
}

void ScenePointer::select_word_at(const QPointF& point) {
  const auto place = cursor_at(point);
  if (!place) return;
  const auto [item, index] = scene_.line_items().code_item_at(place->line, place->index);
  QTextCursor word(item->document());
  word.setPosition(index);
  word.select(QTextCursor::WordUnderCursor);
  item->setTextCursor(word);
}

// When all of a long line gets selected, the toolkit wants to show its end. And a view that scrolls
// repeats the last move of the pointer, which can make it scroll again, without an end. Other views
// hold still by themselves.
void ScenePointer::without_scrolling(const Toolkit& handle_event) {
  if (handles_event_) return;
  const QScopedValueRollback handling(handles_event_, true);
  const SceneView& view = scene_.view_in_use();
  const QPoint place(view.horizontalScrollBar()->value(), view.verticalScrollBar()->value());
  handle_event();
  view.horizontalScrollBar()->setValue(place.x());
  view.verticalScrollBar()->setValue(place.y());
}

// Lines, or columns that are moved by hand.
bool ScenePointer::end_what_follows(const QGraphicsSceneMouseEvent& event) {
  const bool moves_columns = scene_.columns().is_moving();
  if (event.button() == Qt::MiddleButton) return false;
  if (!moves_columns && scene_.placer().items_followed.isEmpty()) return false;
  if (event.button() != Qt::LeftButton) {
    scene_.cancel_action();
    right_cancel = true;
  } else if (moves_columns) {
    scene_.columns().keep();
  } else {
    place_followed(event.scenePos());
  }
  return true;
}

void ScenePointer::place_followed(const QPointF& point) {
  scene_.placer().fangzhi_items_followed(
      scene_.placer().get_insert_position(point, line_near(point)));
  scene_.main_window().voice_input().backto_daima();
}

void ScenePointer::note_press(const LinePtr& line, const QGraphicsSceneMouseEvent& event) {
  const bool is_name = line && line->kind() == CodeLine::Kind::Name;
  activeline = is_name ? nullptr : line;
  housename_line_atpoint = is_name ? line : nullptr;
  last_clicked_position = event.scenePos().toPoint();
  if (event.button() != Qt::RightButton) return;
  right_click_line = line;
  right_press_position = last_clicked_position;
}

LinePtr ScenePointer::line_near(const QPointF& point) const {
  if (const LinePtr line = scene_.line_at(point); can_be_edited(line)) return line;
  QList<CodeLine*> lines =
      lines_in(*scene_.document().canvas_whole_grid(), scene_.view_in_use().visible_scene_rect());
  lines.removeIf([](const CodeLine* line) { return line->codelineno_with_comment() == 0; });
  const auto distance_of = [&](const CodeLine* line) { return distance(row_of(*line), point); };
  const auto nearest = std::ranges::min_element(lines, {}, distance_of);
  return nearest == lines.end() ? nullptr : shared(**nearest);
}

std::optional<ScenePointer::Cursor> ScenePointer::cursor_at(const QPointF& point) const {
  const LinePtr line = line_near(point);
  if (!line) return {};
  const CanvasItem& item = *item_at(scene_.items_of(line), point.x());
  const int start = item.get_pos_of_self(line).second;
  if (item.item_type == CanvasItem::Picture) {
    const bool is_behind = point.x() > item.x_with_offset() + item.w() / 2;
    return Cursor{line, start + (is_behind ? int(item.toPlainText().size()) : 0)};
  }
  const auto& code = static_cast<const CanvasCodeLineItem&>(item);
  const QPointF place = code.mapFromScene(place_in(code, point.x()));
  return Cursor{line, start + code.document()->documentLayout()->hitTest(place, Qt::FuzzyHit)};
}

void ScenePointer::move(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  mousepos_x = event->scenePos().x();
  mousepos_y = event->scenePos().y();
  pos_line_when_move = scene_.line_at(event->scenePos());
  scene_.columns().move_to_pointer(mousepos_y);
  without_scrolling([&] {
    toolkit();
    drag(*event);
  });
  if (scene_.placer().items_followed.isEmpty()) return;
  pos_line_when_move = line_near(event->scenePos());
  scene_.update();
}

void ScenePointer::drag(const QGraphicsSceneMouseEvent& event) {
  if (drag_ == Drag::Nothing || !(event.buttons() & Qt::LeftButton)) return;
  if (!moving_state && !begin_drag(event)) return;
  if (drag_ == Drag::Text) {
    mark_text_to(event.scenePos());
  } else if (drag_ == Drag::Box) {
    select_lines_in(
        QRectF(event.buttonDownScenePos(Qt::LeftButton), event.scenePos()).normalized());
  }
  scroll_beyond_edge(event);
}

bool ScenePointer::begin_drag(const QGraphicsSceneMouseEvent& event) {
  constexpr int shortest_way = 10;
  const QPoint way = event.screenPos() - event.buttonDownScreenPos(Qt::LeftButton);
  if (way.manhattanLength() < shortest_way) return false;
  moving_state = true;
  const bool is_on_line = activeline || housename_line_atpoint;
  if (drag_ == Drag::Lines && scene_.kind() == CanvasKind::AiArea) {  // they stay in their order
    drag_ = Drag::Text;
    text_start_ = scene_.highlighted_text().anchor();
  } else if (drag_ == Drag::Lines && is_on_line) {
    scene_.edit().leave();
    scene_.placer().mouseMove_drag_handle();
  }
  return true;
}

// With those that were selected before.
void ScenePointer::select_lines_in(const QRectF& box) {
  QList<LinePtr> lines;
  for (CodeLine* line : lines_in(*scene_.document().canvas_whole_grid(), box)) {
    if (line->codelineno_with_comment() != 0 && line->kind() != CodeLine::Kind::Placeholder)
      lines += shared(*line);
  }
  scene_.selection().selected_item_lines = merge_missing_items(selected_before_, lines);
  scene_.update();
}

void ScenePointer::scroll_beyond_edge(const QGraphicsSceneMouseEvent& event) {
  view_ = view_of(event.widget());
  if (!view_) return;
  const QPoint pointer = event.widget()->mapFromGlobal(event.screenPos());
  const QRect seen = event.widget()->rect();
  beyond_edge_ = pointer - QPoint(std::clamp(pointer.x(), seen.left(), seen.right()),
                                  std::clamp(pointer.y(), seen.top(), seen.bottom()));
  if (beyond_edge_.isNull())
    scroll_timer_.stop();
  else if (!scroll_timer_.isActive())
    scroll_timer_.start();
}

void ScenePointer::release(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit) {
  toolkit();
  if (event->button() != Qt::LeftButton) return;
  const Drag drag = drag_;
  const bool was_moved = moving_state;
  let_go();
  const QPointF point = event->scenePos();
  if (drag == Drag::Lines && was_moved) {
    const QGraphicsView* view = view_of(QApplication::widgetAt(event->screenPos()));
    if (view && view->scene() != &scene_) return scene_.cancel_action();  // meant for another file
    if (!scene_.placer().items_followed.isEmpty()) place_followed(point);
  } else if (drag == Drag::Lines || (drag == Drag::Text && was_moved)) {
    // An item that was pressed on selected text ends the selection now.
    without_scrolling([&] {
      if (drag == Drag::Lines) text_start_ = scene_.highlighted_text().anchor();
      mark_text_to(point);
    });
  }
}

void ScenePointer::mark_text_to(const QPointF& point) {
  const auto place = cursor_at(point);
  if (!place) return;
  HighlightedText& text = scene_.highlighted_text();
  text.select(text_start_.value_or(*place), *place);
  text_start_ = text.anchor();
}

void ScenePointer::let_go() {
  drag_ = Drag::Nothing;
  moving_state = false;
  scroll_timer_.stop();
}

int ScenePointer::calculate_directions() const {
  if (keypress_pos.isEmpty()) return 0;
  const QPoint way = keypress_pos.last() - keypress_pos.first();
  constexpr int shortest = 15;
  if (std::hypot(way.x(), way.y()) < shortest) return 0;
  if (std::abs(way.y()) >= std::abs(way.x())) return way.y() < 0 ? 1 : 2;
  return way.x() < 0 ? 3 : 4;
}
