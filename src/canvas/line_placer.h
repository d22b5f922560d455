#pragma once

#include "canvas/scene_state.h"

class CanvasScene;

// Brings lines to their places: cut, copied and pasted ones, and those that the pointer drags.
class LinePlacer {
 public:
  explicit LinePlacer(CanvasScene& scene) : scene_(scene) {}

  // Before (0) or after (1) a line; without one, at the end of the house.
  struct Placement {
    HousePtr house;
    LinePtr line;
    int side = 1;
  };

  // The text of the clipboard, into the line in edit or as lines that follow the pointer.
  void paste_stored_item_lines(bool into_edit = true, bool show = true);
  void copy_stored_item_lines_add_voice();
  Placement get_insert_position(const QPointF& point, const LinePtr& line) const;
  void fangzhi_items_followed(const Placement& placement);
  void insert_flow_houses3_into_canvas_scene(const Placement& placement);
  void voice_move_house();

  void delete_act();
  void cut_itemss();
  QString copy_words_flag_fun();
  void copy_content_of_house();
  QString copy_with_content_of_house();
  void add_text_to_clipboard(const QString& text);
  void copy_shiqu(const QString& word, const QString& picked, const LinePtr& line);

  // What is under way ends, and what was dragged stays where it was.
  void cancel_action();
  void mouseMove_drag_handle();
  void draw_followed(QPainter& painter) const;

  // Moves the selected lines, else those with highlighted text, else the current line.
  void voice_indent();
  void voice_dedent();

 private:
  CanvasScene& scene_;
};
