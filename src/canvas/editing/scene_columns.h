#pragma once

#include "canvas/document/canvas_boxes.h"

class CanvasScene;

// How the user divides the houses of a canvas into columns and moves these up and down. Works on
// the current column and house; the file stays the same.
class SceneColumns {
 public:
  explicit SceneColumns(CanvasScene& scene) : scene_(scene) {}

  // The line and those below it go into a new column.
  void recreate_column_group_from_line(const LinePtr& line);
  // The current column goes below the one left of it.
  void combine_column_by_pressmouse();
  void show_as_multiple_column_groups_for_poshouse();
  void show_as_single_column_group_for_poshouse();
  // Has show_as_multiple_column_groups_for_poshouse() bring these columns back.
  void save_columns_structure_for_poshouse_when_single_column();
  void update_item_lineY_for_poshouse_manual();

  // From now on columns follow the pointer up and down.
  enum Follow { Nothing, Column, ColumnAndRight, ColumnsOfStrip };
  void start_fix_y_line_manual(Follow follow);
  bool is_moving() const { return !moving_.isEmpty(); }
  void move_to_pointer(double y);
  // The current column ends the move with its top beside the line.
  void yidong_column_to_line(const LinePtr& line);
  void keep();
  void put_back();

 private:
  QList<ColumnPtr> columns_for(Follow follow) const;
  void move(double dy);
  void show_change();
  void show_new_columns();

  CanvasScene& scene_;
  QList<ColumnPtr> moving_;
  double moved_ = 0;
  std::optional<double> pointer_y_;
};
