#include "canvas/canvas_scene.h"

#include <QFileInfo>
#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QScrollBar>

#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/structure_lines.h"
#include "canvas/items/code_line_item.h"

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

CanvasScene::CanvasScene(CanvasWidget* widget, CanvasView* view, bool is_folder_canvas)
    : QGraphicsScene(view),
      folder_canvas_scene(is_folder_canvas),
      host_(widget->main_window()),
      canvas_widget_(widget),
      first_canvas_view_(view) {
  setItemIndexMethod(NoIndex);  // there are few items
  pyfile_path = widget->widget_file_path;
  canvas_view = view;
  completer = view->completer();
  view->setScene(this);
}

CanvasScene::~CanvasScene() {
  // A view that scrolls while its scene goes would ask it.
  for (QGraphicsView* view : views()) view->setScene(nullptr);
  line_items_.take_off();
}

void CanvasScene::create_canvas_scene_content_from_py(const QString& text, bool build) {
  cancel_action();
  line_items_.take_off();
  static_cast<ScenePlaces&>(*this) = {};
  static_cast<SceneSelection&>(*this) = {};
  static_cast<SceneFindings&>(*this) = {};
  now_cursor_info = fix_cursor_info = {};
  activeTextItem = in_edit_text_item = nullptr;
  line_property = {};
  ++load_number;
  document_.set_name(QFileInfo(pyfile_path).fileName());
  document_.create_canvas_scene_content_from_py(text);
  readpy_finished = true;
  tihuan = jiegou = false;
  if (build) tihuan_and_arr_whole_grid();
}

void CanvasScene::tihuan_and_arr_whole_grid() {
  tihuan_lines_items_without_show(document_.item_line_list_as_codelineno());
  apply_structure(document_, structure_list);
  document_.settle();
  arr_whole_grid_only();
}

void CanvasScene::tihuan_lines_items_without_show(const QList<LinePtr>&) { tihuan = true; }

void CanvasScene::arr_whole_grid_only() {
  layout_.arr_whole_grid_only();
  jiegou = true;
  show_layout();
}

void CanvasScene::show_layout() {
  line_items_.place();
  update_view_blank_when_move();
  update();
}

void CanvasScene::clear() {
  pyfile_path.clear();
  backup_path.reset();
  structure_list.clear();
  document_.set_name({});
  create_empty_canvas_scene_content();
}

LinePtr CanvasScene::upitem(const CanvasItem& item) const {
  const LinePtr line = item.line_belongto.lock();
  const LineRecord* record = line ? find_record(*line) : nullptr;
  const auto is_item = [&item](const CanvasItemPtr& other) { return other.get() == &item; };
  return record && std::any_of(record->items.begin(), record->items.end(), is_item) ? line
                                                                                    : nullptr;
}

LinePtr CanvasScene::line_at(const QPointF& point) const {
  return ::line_at(*document_.canvas_whole_grid(), point);
}

void CanvasScene::changed_layer_lists_check_subitems_and_boundary() {
  const DocumentChange change = document_.settle();
  if (change.is_empty() && !change.recoloured.is_set()) return;
  line_items_.follow(change);
  layout_.follow(change);
  show_layout();
}

void CanvasScene::fix_item_lineY_and_column_group_for_house(const HousePtr& house) {
  changed_add_item(house);
  changed_layer_lists_check_subitems_and_boundary();
}

void CanvasScene::update_view_blank_when_move() {
  const QRectF needed = layout_.bounds();
  if (!sceneRect().contains(needed)) setSceneRect(sceneRect() | needed);
  marks_.renew_labels();
}

void CanvasScene::add_line_to_past_line_list(const LinePtr& line) {
  constexpr int most_visited = 200;
  QList<CanvasHostState::VisitedLine>& visited = host_.state.past_line_list;
  if (!line || (!visited.isEmpty() && visited.last().line.lock() == line)) return;
  visited += {line, canvas_widget_->windowTitle(), int(get_houses_line_belongto(*line).size()) - 1};
  if (visited.size() > most_visited) visited.removeFirst();
}

void CanvasScene::jump_to_past_edit_line(int) {}
void CanvasScene::show_tips_of_syntax() {}
void CanvasScene::cancel_action() { columns_.put_back(); }

const SceneView& CanvasScene::view_in_use() const {
  const bool shows_this = canvas_view && canvas_view->scene() == this;  // it may have moved on
  return shows_this ? *canvas_view : *first_canvas_view_;
}

QPointF CanvasScene::scene_pos_to_main_window_pos(const QPointF& point) const {
  return view_in_use().viewport()->mapTo(host_.window(), view_in_use().mapFromScene(point));
}

QPoint CanvasScene::scene_point_to_screen_point(double x, double y) const {
  return view_in_use().viewport()->mapToGlobal(view_in_use().mapFromScene(QPointF(x, y)));
}

std::pair<QPoint, QPoint> CanvasScene::get_show_both_word_point() const {
  constexpr QPoint beside(85, 0);
  QPointF place = view_in_use().visible_scene_rect().center();
  if (const CanvasCodeLineItem* item = in_edit_text_item)
    place = {item->get_cursor_pos_x(), double(item->bottom())};
  const QPoint below = scene_point_to_screen_point(place.x(), place.y());
  return {below, below + beside};
}

void CanvasScene::drawBackground(QPainter* painter, const QRectF& exposed) {
  painter_.draw(*painter, exposed);
}

void CanvasScene::drawForeground(QPainter* painter, const QRectF& exposed) {
  if (draw_whole_grid) marks_.draw_over(*painter, exposed);
}

// The file does not follow yet what is typed, so lines take no text.
void CanvasScene::keyPressEvent(QKeyEvent* event) {
  const bool moves = event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown;
  if (moves || event->matches(QKeySequence::Copy) || event->matches(QKeySequence::SelectAll))
    QGraphicsScene::keyPressEvent(event);
  else
    event->ignore();
}

void CanvasScene::inputMethodEvent(QInputMethodEvent* event) { event->ignore(); }

void CanvasScene::mousePressEvent(QGraphicsSceneMouseEvent* event) {
  if (end_moving_columns(event->button())) return;
  const LinePtr line = line_at(event->scenePos());
  note_press(line, *event);
  if (event->button() == Qt::MiddleButton) return;  // drags the view; a line would take the focus
  if (line) aim_at_item(*event, items_of(line));
  without_scrolling([&] { QGraphicsScene::mousePressEvent(event); });
  if (!line) return;
  posline = line;
  poshouse = get_house_of_item(*line);
  poscolumn = std::dynamic_pointer_cast<LineColumn>(line->upitem());
  update();
}

void CanvasScene::mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) {
  if (event->button() != Qt::LeftButton) return;
  if (const LinePtr line = line_at(event->scenePos())) aim_at_item(*event, items_of(line));
  without_scrolling([&] { QGraphicsScene::mouseDoubleClickEvent(event); });
  // The whole line is selected. With the next move the toolkit would select a word of it.
  if (QGraphicsItem* item = mouseGrabberItem()) item->ungrabMouse();
}

// When all of a long line gets selected, the toolkit wants to show its end. And a view that scrolls
// repeats the last move of the pointer, which can make it scroll again, without an end.
template <typename Handler>
void CanvasScene::without_scrolling(Handler handle_event) {
  if (std::exchange(handles_pointer_, true)) return;
  QList<std::pair<QScrollBar*, int>> places;
  for (const QGraphicsView* view : views()) {
    for (QScrollBar* bar : {view->horizontalScrollBar(), view->verticalScrollBar()})
      places.emplaceBack(bar, bar->value());
  }
  handle_event();
  for (const auto& [bar, place] : places) bar->setValue(place);
  handles_pointer_ = false;
}

bool CanvasScene::end_moving_columns(Qt::MouseButton button) {
  if (!columns_.is_moving() || button == Qt::MiddleButton) return false;
  button == Qt::LeftButton ? columns_.keep() : columns_.put_back();
  return true;
}

void CanvasScene::note_press(const LinePtr& line, const QGraphicsSceneMouseEvent& event) {
  const bool is_name = line && line->kind() == CodeLine::Kind::Name;
  activeline = is_name ? nullptr : line;
  housename_line_atpoint = is_name ? line : nullptr;
  last_clicked_position = event.scenePos().toPoint();
  mouse_middle_pressed = event.button() == Qt::MiddleButton;
  if (event.button() != Qt::RightButton) return;
  right_click_line = line;
  right_press_position = last_clicked_position;
}

void CanvasScene::mouseMoveEvent(QGraphicsSceneMouseEvent* event) {
  mousepos_x = event->scenePos().x();
  mousepos_y = event->scenePos().y();
  pos_line_when_move = line_at(event->scenePos());
  columns_.move_to_pointer(mousepos_y);
  without_scrolling([&] { QGraphicsScene::mouseMoveEvent(event); });
}

void CanvasScene::mouseReleaseEvent(QGraphicsSceneMouseEvent* event) {
  mouse_middle_pressed = false;
  QGraphicsScene::mouseReleaseEvent(event);
}
