#pragma once

#include "canvas/document/canvas_boxes.h"
#include "canvas/held_space.h"
#include "canvas/scene_view.h"

class CanvasHost;
class CanvasItem;
class QLabel;

// The view in which a canvas is read and worked on: text or the project's folders.
class CanvasView : public SceneView {
  Q_OBJECT
 public:
  explicit CanvasView(CanvasHost& host, QWidget* parent = nullptr);

  // In the middle of an AI area in which nothing is written.
  QString empty_text;
  // The view keeps its height while another window shows a block of the same canvas.
  bool fix_pos = false;

  using SceneView::jump_to_item_line;
  std::optional<bool> jump_to_item_line(CanvasItem& item);
  void jump_to_item(CanvasItem& item);
  using SceneView::is_item_visible;
  bool is_item_visible(const CanvasItem& item) const;
  bool point_is_in_view(double x, double y) const;
  bool is_view_position_visible(const QPointF& view_pos) const;
  // Within 300 pixels of the middle, across and down together.
  bool point_in_center_aera(const QPoint& point) const;
  void update_visible_region();

  void set_verticalScroll_value(int posh);
  // By a third of the height or width, against the usual direction when the factor is negative.
  void moveViewUp_half(int xiangshang = 1);
  void moveViewDown_h(int h);
  // How far down the next row of houses is, which then stands at the upper edge. 0 when there is
  // none, or when code in between has not been in sight.
  int find_the_first_row_in_view() const;
  void moveViewLeft_half(int xiangzuo = 1);
  void go_back_view_pos_y() override;

  // A zoom step about the middle ("enlarge") or about a point of the viewport.
  void voice_fangda(bool fangda = true, double beishu = zoom_factor);
  void keep_mouse_pos_fangda(const QPointF& cursor_point, double scale_factor = 0.1,
                             bool fangda = true);

  // How many lines carry tips and errors, in the lower right corner. The first also says whether
  // spoken commands edit code.
  void show_tips_and_err();
  void update_tips_label();
  bool is_in_bottom_right_corner(const QPoint& place) const;

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  void keyReleaseEvent(QKeyEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void scroll_by_wheel(QWheelEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void focusOutEvent(QFocusEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;

 private:
  void show_counts(const QString& mark);
  void place_tip_label();
  bool is_on_tip_label(const QMouseEvent& event) const;

  CanvasHost& host_;
  QLabel* tip_label_;
  HeldSpace held_space_;
  QPoint small_turns_;
  int jump_count_ = 0;  // how far the wheel was turned at the right edge
};
