#pragma once

#include <QElapsedTimer>
#include <QPoint>
#include <QPointer>
#include <QTimer>
#include <functional>
#include <optional>

#include "canvas/editing/line_cursor.h"

class CanvasScene;
class QGraphicsSceneMouseEvent;
class QGraphicsView;

// What the mouse has done last.
struct PointerPlaces {
  LinePtr activeline;  // under the pointer at the last press, unless it is a name line
  LinePtr housename_line_atpoint;
  LinePtr right_click_line;
  std::optional<QPoint> right_press_position;
  bool right_cancel = false;  // the press has ended what was under way, and opens no menu
  std::optional<QPoint> last_clicked_position;

  double mousepos_x = 0;
  double mousepos_y = 0;
  LinePtr pos_line_when_move;
  bool moving_state = false;  // the left button drags

  QList<QPoint> keypress_pos;  // the trail in the viewport while a letter is drawn
};

// What the mouse does on a canvas, before and beside the items. `toolkit` hands the event to the
// items.
class ScenePointer : public PointerPlaces {
 public:
  using Toolkit = std::function<void()>;

  explicit ScenePointer(CanvasScene& scene);

  void press(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  void double_click(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  void move(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  void release(QGraphicsSceneMouseEvent* event, const Toolkit& toolkit);
  // The canvas gets another text.
  void forget_lines() { static_cast<PointerPlaces&>(*this) = {}; }
  // A drag ends, whatever the button does.
  void let_go();
  // Where the trail of `keypress_pos` leads: 1 up, 2 down, 3 left, 4 right; 0 when it is too short.
  int calculate_directions() const;

 private:
  using Cursor = LineCursor;
  enum class Drag { Nothing, Text, Lines, Box };

  bool is_third_click(const QGraphicsSceneMouseEvent& event);
  bool end_what_follows(const QGraphicsSceneMouseEvent& event);
  void place_followed(const QPointF& point);
  void note_press(const LinePtr& line, const QGraphicsSceneMouseEvent& event);
  LinePtr leave_other_line(LinePtr line, QGraphicsSceneMouseEvent& event);
  bool press_right(const LinePtr& line, const QPointF& point);
  void press_with_control(LinePtr line, QGraphicsSceneMouseEvent& event);
  LinePtr line_near(const QPointF& point) const;
  // Of the nearest line in sight when there is none at the point.
  std::optional<Cursor> cursor_at(const QPointF& point) const;

  void drag(const QGraphicsSceneMouseEvent& event);
  void mark_text_to(const QPointF& point);
  void select_word_at(const QPointF& point);
  bool begin_drag(const QGraphicsSceneMouseEvent& event);
  void select_lines_in(const QRectF& box);
  void scroll_beyond_edge(const QGraphicsSceneMouseEvent& event);
  void without_scrolling(const Toolkit& handle_event);

  CanvasScene& scene_;
  bool handles_event_ = false;
  Drag drag_ = Drag::Nothing;  // that the pressed button begins with the next moves
  std::optional<Cursor> text_start_;
  QList<LinePtr> selected_before_;
  QElapsedTimer since_double_click_;

  QTimer scroll_timer_;  // while the pointer is held beyond the edge of the view
  QPointer<QGraphicsView> view_;
  QPoint beyond_edge_;
};
