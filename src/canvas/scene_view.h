#pragma once

#include <QGraphicsView>

#include "canvas/document/canvas_boxes.h"
#include "canvas/seen_rows.h"
#include "canvas/widgets/view_zoom.h"

class CanvasScene;

// What all views of a canvas scene have: they are dragged with the middle button and zoomed with
// the wheel, and hold still while a line of the same scene takes the focus in another view.
class SceneView : public QGraphicsView {
  Q_OBJECT
 public:
  explicit SceneView(QWidget* parent);

  CanvasScene* canvas_scene() const;  // none over the folders, or without a scene

  void record_view_pos();
  virtual void go_back_view_pos_y();
  // Goes on showing the same lines after the layout has moved them for an edit in another view.
  void follow_lines();
  // There may be nothing left where the view is, as after another program has made the file
  // shorter.
  void return_to_code();

  // Paints anew what looks otherwise than at the last call.
  void update_changes();
  void update_suggestion();  // nothing else
  SeenRows& seen_rows() { return seen_rows_; }

  QRectF visible_scene_rect() const;
  bool is_item_visible(const CodeLine& line) const;
  // Brings a line into sight. True when it was there already; none without a canvas.
  std::optional<bool> jump_to_item_line(const LinePtr& line);

 protected:
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  // A turn of the wheel that does not zoom.
  virtual void scroll_by_wheel(QWheelEvent* event) { QGraphicsView::wheelEvent(event); }
  void showEvent(QShowEvent* event) override;
  void focusInEvent(QFocusEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;

  void zoom(const QPointF& point, double factor);
  // Does nothing beyond the limits.
  void zoom_step(const QPointF& point, bool zoom_in, double factor = zoom_factor);

  // True while the view moves because somebody wants it to; then it does not hold still.
  bool is_asked_to_move_ = false;

 private:
  void update_places(const QList<QRectF>& places);
  void prepare_letters_after(std::chrono::milliseconds time);
  void hide_offered_words();

  ZoomCounter zoom_counter_;
  WheelSteps wheel_steps_;
  SeenRows seen_rows_;
  QPoint recorded_view_pos_;            // of the scroll bars
  std::weak_ptr<CodeLine> first_line_;  // that was in sight then
  QPointF first_line_place_;
  std::optional<QPoint> last_position_;
};
