#pragma once

#include "canvas/document/line_block.h"

class CanvasScene;
class QPainter;

// Brings lines and houses to their places: pasted ones, and those that the pointer drags.
class LinePlacer {
 public:
  explicit LinePlacer(CanvasScene& scene) : scene_(scene) {}

  QList<LinePtr> items_followed;  // by the pointer
  QList<LinePtr> inserted_lines;  // by the last paste
  bool in_moving_house = false;

  // The canvas gets another text.
  void forget_lines();

  // Before (0) or after (1) a line; without one, at the end of the house. A house that is moved can
  // also go beside another one, or beside a box of the grid.
  struct Placement {
    HousePtr house;
    LinePtr line;
    int side = 1;
    BoxPtr beside = nullptr;
  };

  // The text of the clipboard, into the line in edit or as lines that follow the pointer.
  void paste_stored_item_lines();
  // In the AI area: puts a line into edit if none is.
  void enter_text();
  // The lines of another text follow, as those of the clipboard do.
  void take_text(const QString& text);
  Placement get_insert_position(const QPointF& point, const LinePtr& line) const;
  void fangzhi_items_followed(const Placement& placement);
  // With the sides of the voice commands: 2 is the end of the house, 3 behind it.
  void insert_flow_houses3_into_canvas_scene(const Placement& placement);
  void voice_move_house();

  // What is under way ends, and what was dragged stays where it was.
  void cancel_action();
  void mouseMove_drag_handle();
  void draw_followed(QPainter& painter) const;

  // Moves the selected lines, else those with highlighted text, else the current line.
  void voice_indent();
  void voice_dedent();

 private:
  struct Spot {
    ColumnPtr column;
    int index = 0;
  };

  static Spot spot_of(const Placement& placement, const QList<LinePtr>& placed);
  void place(QList<LinePtr> lines, const Placement& placement);
  Placement place_beside(const QPointF& point) const;
  void move_house(const HousePtr& house, const Placement& placement);
  void draw_target(QPainter& painter, const Placement& placement) const;
  QList<LinePtr> marked_lines() const;
  void indent_lines(void (*indent)(CanvasDocument& document, const QList<LinePtr>& lines));

  CanvasScene& scene_;
  QString text_in_edit_;    // of the last paste, when it went into the line in edit
  int steps_at_paste_ = 0;  // on the undo stack; later ones leave that text where it is
};
