#include "shell/search/search_canvas_view.h"

#include <QScopedValueRollback>
#include <QScrollBar>
#include <QWheelEvent>

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/drawing/canvas_colors.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_search_bar.h"

SearchCanvasView::SearchCanvasView(QWidget* parent) : SceneView(parent) {
  // Who turns the wheel here goes on typing into the input beside the view.
  setFocusPolicy(Qt::StrongFocus);
}

void SearchCanvasView::jump_to_item_line(CanvasScene& scene, const LinePtr& line, Aim aim) {
  if (!line) return;
  setScene(&scene);
  QRectF place = row_of(*line);  // with the line's number
  place.setRight(line->right());
  bring_into_sight(place, aim);
  scene.navigation().matched_item_need_show = line;
  scene.update();
}

void SearchCanvasView::jump_to_item_line(const CanvasItem& item, Aim aim) {
  CanvasScene* scene = canvas_scene();
  if (!scene) return;
  jump_to_item(item, aim);
  scene->navigation().matched_item_need_show = scene->upitem(item);
  scene->update();
}

void SearchCanvasView::jump_to_item(const CanvasItem& item, Aim aim) {
  if (canvas_scene()) bring_into_sight(item.Rect(), aim);
}

void SearchCanvasView::bring_into_sight(const QRectF& place, Aim aim) {
  constexpr int margin = 100;
  constexpr int gap = 10;
  const QScopedValueRollback asked(is_asked_to_move_, true);
  // The toolkit would show the end of what is wider than the view.
  const double width = std::min(place.width(), visible_scene_rect().width() / 2);
  ensureVisible({place.topLeft(), QSizeF(width, place.height())}, margin, margin);
  const QPoint corner = mapFromScene(place.topLeft());
  if (aim != Aim::InSight)
    horizontalScrollBar()->setValue(horizontalScrollBar()->value() + corner.x() - gap);
  if (aim == Aim::TopLeftCorner)
    verticalScrollBar()->setValue(verticalScrollBar()->value() + corner.y());
  record_view_pos();  // also when nothing had to move on another canvas
}

// The toolkit leaves the place of a scene that is not there yet as it was.
void SearchCanvasView::paintEvent(QPaintEvent* event) {
  if (!scene()) QPainter(viewport()).fillRect(event->rect(), QColor(desk_color));
  SceneView::paintEvent(event);
}

// The text of a canvas is searched in the main window.
void SearchCanvasView::keyPressEvent(QKeyEvent* event) {
  if (!event->matches(QKeySequence::Find) || !canvas_scene())
    return SceneView::keyPressEvent(event);
  CanvasWidget* canvas = canvas_scene()->canvas_widget();
  canvas->show_in_main_window();
  canvas->search_bar().open_singal_scene_text_search(true);
}

void SearchCanvasView::scroll_by_wheel(QWheelEvent* event) {
  verticalScrollBar()->setValue(verticalScrollBar()->value() - event->angleDelta().y());
  SceneView::scroll_by_wheel(event);
}
