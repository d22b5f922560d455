#include "canvas/scene_view.h"

#include <QMouseEvent>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QTimer>

#include "canvas/canvas_scene.h"
#include "canvas/completion/line_completion.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/drawing/code_painter.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/items/line_places.h"
#include "canvas/widgets/linked_scroll_bar.h"

using std::chrono_literals::operator""ms;

namespace {

// What a jump shows left and right of a line: its whole function or class or, where the width is
// too small for that, all that follows from the beginning of the line.
QRectF block_beside(const CodeLine& line, double width) {
  const HousePtr house = get_house_of_item(line);
  const QRectF block = house ? sheet_of(*house) : row_of(line);
  const double left = block.width() <= width ? block.left() : row_of(line).left();
  return {left, line.top(), std::min(width, block.right() - left), line.h};
}

}  // namespace

SceneView::SceneView(QWidget* parent) : QGraphicsView(parent) {
  setFrameShape(NoFrame);
  setAlignment(Qt::AlignLeft | Qt::AlignTop);
  setStyleSheet("* { background-color: #2b2b2b; } QToolTip { background-color: #151617; }");
  setAcceptDrops(false);  // files are for the main window
  setVerticalScrollBar(new LinkedScrollBar(Qt::Vertical, this));
  setHorizontalScrollBar(new LinkedScrollBar(Qt::Horizontal, this));
  for (QScrollBar* bar : {verticalScrollBar(), horizontalScrollBar()}) {
    connect(bar, &QScrollBar::actionTriggered, this, [this, bar] {  // comes before the value
      const QScopedValueRollback asked(is_asked_to_move_, true);
      bar->setValue(bar->sliderPosition());
    });
  }
  setRenderHint(QPainter::Antialiasing);
  viewport()->setMouseTracking(true);                 // the toolkit would wait for the first item
  viewport()->setAttribute(Qt::WA_OpaquePaintEvent);  // else all widgets behind it are painted, too
}

void SceneView::hide_offered_words() {
  if (CanvasScene* scene = canvas_scene()) scene->completion().hide_words();
}

CanvasScene* SceneView::canvas_scene() const { return qobject_cast<CanvasScene*>(scene()); }

void SceneView::record_view_pos() {
  recorded_view_pos_ = {horizontalScrollBar()->value(), verticalScrollBar()->value()};
  first_line_.reset();
  const CanvasScene* scene = canvas_scene();
  if (!scene || scene->views().size() < 2) return;
  const CanvasGrid& grid = *scene->document().canvas_whole_grid();
  const QList<CodeLine*> lines = lines_in(grid, visible_scene_rect());
  if (lines.isEmpty()) return;
  first_line_ = shared(*lines.first());
  first_line_place_ = row_of(*lines.first()).topLeft();
}

void SceneView::return_to_code() {
  if (canvas_scene()->in_compare_content()) return;  // new lines can stand beside all others
  const CanvasGrid& grid = *canvas_scene()->document().canvas_whole_grid();
  const QRectF seen = visible_scene_rect();
  if (seen.intersects({grid.left(), grid.top(), grid.w, grid.h})) return;
  const QScopedValueRollback asked(is_asked_to_move_, true);
  const auto nearest = [](double middle, double size, double end) {
    return std::clamp(middle, size / 2, std::max(size / 2, end - size / 2));
  };
  centerOn(nearest(seen.center().x(), seen.width(), grid.right()),
           nearest(seen.center().y(), seen.height(), grid.bottom()));
}

void SceneView::follow_lines() {
  return_to_code();
  const LinePtr line = first_line_.lock();
  // A view that followed a column would take the pointer along, and so the column further.
  const bool holds_still =
      &canvas_scene()->view_in_use() == this || canvas_scene()->columns().is_moving();
  if (!is_on_canvas(line) || holds_still) return record_view_pos();
  const QScopedValueRollback asked(is_asked_to_move_, true);
  const QPointF way = row_of(*line).topLeft() - first_line_place_;
  const QPoint moved = (way * transform().m11()).toPoint();
  horizontalScrollBar()->setValue(horizontalScrollBar()->value() + moved.x());
  verticalScrollBar()->setValue(verticalScrollBar()->value() + moved.y());
  record_view_pos();
}

void SceneView::update_changes() {
  update_suggestion();
  const QList<QRectF> places = seen_rows_.renew(*canvas_scene(), visible_scene_rect());
  if (transform().m11() < 1) return viewport()->update();  // names and numbers reach out of rows
  update_places(places);
}

void SceneView::update_suggestion() { update_places(seen_rows_.renew_suggestion(*canvas_scene())); }

void SceneView::update_places(const QList<QRectF>& places) {
  constexpr QMarginsF letters_beside(5, 3, 5, 3);
  for (const QRectF& place : places)
    viewport()->update(mapFromScene(place + letters_beside).boundingRect());
}

void SceneView::go_back_view_pos_y() { verticalScrollBar()->setValue(recorded_view_pos_.y()); }

QRectF SceneView::visible_scene_rect() const {
  return mapToScene(viewport()->rect()).boundingRect();
}

bool SceneView::is_item_visible(const CodeLine& line) const {
  return visible_scene_rect().contains({line.left(), line.top(), line.w, line.h});
}

std::optional<bool> SceneView::jump_to_item_line(const LinePtr& line) {
  CanvasScene* scene = canvas_scene();
  if (!scene || !line) return {};
  const bool visible = is_item_visible(*line);
  if (!visible) {
    const QScopedValueRollback asked(is_asked_to_move_, true);
    const int down = viewport()->height() - 100;
    const double width = line->w > viewport()->width() - 200 ? 100 : line->w;
    ensureVisible(line->left(), line->top(), width, line->h, 100, down);
    ensureVisible(line->left(), line->top(), 10, line->h, 100, down);
    ensureVisible(block_beside(*line, visible_scene_rect().width() - 2), 0, 0);
  }
  scene->add_line_to_past_line_list(line);
  scene->update();
  return visible;
}

void SceneView::mousePressEvent(QMouseEvent* event) {
  hide_offered_words();
  QGraphicsView::mousePressEvent(event);
  last_position_ = event->position().toPoint();
  if (event->button() != Qt::MiddleButton) return;
  setDragMode(ScrollHandDrag);
  event->accept();
}

void SceneView::mouseReleaseEvent(QMouseEvent* event) {
  QGraphicsView::mouseReleaseEvent(event);
  if (event->button() != Qt::MiddleButton) return;
  setDragMode(RubberBandDrag);
  event->accept();
}

void SceneView::mouseMoveEvent(QMouseEvent* event) {
  const QPoint place = event->position().toPoint();
  const CanvasScene* scene = canvas_scene();
  // The window system also tells of a pointer that stands still.
  if (scene && place != last_position_) scene->suggestion().hide();
  QGraphicsView::mouseMoveEvent(event);
  if (event->buttons() == Qt::MiddleButton && last_position_) {
    const QScopedValueRollback asked(is_asked_to_move_, true);
    const QPoint moved = place - *last_position_;
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() - moved.x());
    verticalScrollBar()->setValue(verticalScrollBar()->value() - moved.y());
  }
  last_position_ = place;
}

void SceneView::wheelEvent(QWheelEvent* event) {
  const QScopedValueRollback asked(is_asked_to_move_, true);
  if (!(event->modifiers() & (Qt::ShiftModifier | Qt::ControlModifier | Qt::MetaModifier)))
    return scroll_by_wheel(event);
  const int steps = wheel_steps_.take(*event);
  for (int step = 0; step < std::abs(steps); ++step) zoom_step(event->position(), steps > 0);
}

void SceneView::showEvent(QShowEvent* event) {
  QGraphicsView::showEvent(event);
  prepare_letters_after(100ms);
}

void SceneView::focusInEvent(QFocusEvent* event) {
  // First, since the scene may show the text cursor now.
  if (CanvasScene* scene = canvas_scene()) scene->canvas_view = this;
  QGraphicsView::focusInEvent(event);
  CanvasScene* scene = canvas_scene();
  if (!scene) return;
  scene->update_view_blank_when_move();
  // Else an input method would miss the first letter.
  if (scene->edit().is_empty_area()) scene->placer().enter_text();
}

void SceneView::focusOutEvent(QFocusEvent* event) {
  hide_offered_words();
  // A menu of the menu bar takes the keyboard in two steps. At the second one the scene would
  // forget the line to which it comes back.
  if (scene() && scene()->hasFocus()) QGraphicsView::focusOutEvent(event);
}

void SceneView::scrollContentsBy(int dx, int dy) {
  CanvasScene* scene = canvas_scene();
  if (scene && scene->edit().stop_scrollContentsBy && &scene->view_in_use() != this &&
      !is_asked_to_move_) {
    const QPoint wanted = recorded_view_pos_;
    horizontalScrollBar()->setValue(wanted.x());
    verticalScrollBar()->setValue(wanted.y());
    record_view_pos();
    if (recorded_view_pos_ == wanted) return;  // else the scene has become too small for it
  }
  QGraphicsView::scrollContentsBy(dx, dy);
  if (transform().m11() != 1) viewport()->update();  // moved letters would be rounded otherwise
  record_view_pos();
  if (scene) scene->update_view_blank_when_move();
}

void SceneView::zoom(const QPointF& point, double factor) {
  const QScopedValueRollback asked(is_asked_to_move_, true);
  zoom_about(*this, point, factor);
  if (CanvasScene* scene = canvas_scene()) scene->update_view_blank_when_move();
  prepare_letters_after(15ms);
}

void SceneView::zoom_step(const QPointF& point, bool zoom_in, double factor) {
  if (zoom_counter_.step(zoom_in)) zoom(point, zoom_in ? factor : 1 / factor);
}

// The painting that is due comes first.
void SceneView::prepare_letters_after(std::chrono::milliseconds time) {
  QTimer::singleShot(time, this,
                     [this] { prepare_letters(transform().m11(), devicePixelRatioF()); });
}
