#include "canvas/editing/scene_columns.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/editing/scene_saving.h"

void SceneColumns::recreate_column_group_from_line(const LinePtr& line) {
  scene_.layout().recreate_column_group_from_line(line);
  show_new_columns();
}

void SceneColumns::combine_column_by_pressmouse() {
  scene_.layout().combine_column_by_pressmouse(scene_.poscolumn);
  show_new_columns();
}

void SceneColumns::show_as_multiple_column_groups_for_poshouse() {
  const double height = scene_.first_canvas_view()->visible_scene_rect().height();
  scene_.layout().show_as_multiple_column_groups(scene_.poshouse, height,
                                                 scene_.saving().structure_list);
  show_new_columns();
}

void SceneColumns::show_as_single_column_group_for_poshouse() {
  scene_.layout().show_as_single_column_group(scene_.poshouse);
  show_new_columns();
}

void SceneColumns::save_columns_structure_for_poshouse_when_single_column() {
  scene_.saving().save_structure();
}

void SceneColumns::update_item_lineY_for_poshouse_manual() {
  scene_.layout().update_item_lineY(scene_.poshouse);
  show_change();
}

QList<ColumnPtr> SceneColumns::columns_for(Follow follow) const {
  const ColumnPtr& column = scene_.poscolumn;
  const auto house = std::dynamic_pointer_cast<House>(column ? column->upitem() : nullptr);
  const auto strip = std::dynamic_pointer_cast<HouseStrip>(house ? house->upitem() : nullptr);
  if (!strip || follow == Nothing) return {};
  if (follow == Column) return {column};
  QList<ColumnPtr> columns = house->list0().mid(house->index_of(*column));
  if (follow == ColumnsOfStrip) {
    for (const HousePtr& neighbour : strip->list0())
      if (neighbour != house) columns += neighbour->list0();
  }
  return columns;
}

void SceneColumns::start_fix_y_line_manual(Follow follow) {
  put_back();
  moving_ = columns_for(follow);
}

void SceneColumns::move_to_pointer(double y) {
  if (is_moving() && pointer_y_) move(y - *pointer_y_);
  pointer_y_ = y;
}

void SceneColumns::yidong_column_to_line(const LinePtr& line) {
  if (!is_moving() || !line) return;
  move(line->top() - moving_.first()->top());
  keep();
}

void SceneColumns::keep() {
  moving_.clear();
  moved_ = 0;
  pointer_y_.reset();
  show_change();
}

void SceneColumns::put_back() {
  if (!is_moving()) return;
  move(-moved_);
  keep();
}

void SceneColumns::move(double dy) {
  if (dy == 0) return;
  scene_.layout().move_columns(moving_, dy);
  moved_ += dy;
  scene_.show_layout();
}

// With one column for everything, only the user says which other columns are remembered.
void SceneColumns::show_change() {
  if (const LinePtr& line = scene_.posline)  // its column may be another one now
    scene_.poscolumn = std::dynamic_pointer_cast<LineColumn>(line->upitem());
  scene_.show_layout();
  if (!scene_.main_window().state.single_code_column) scene_.saving().save_structure();
}

void SceneColumns::show_new_columns() {
  show_change();
  // The line that the user has chosen may be far away now.
  scene_.view_in_use().jump_to_item_line(scene_.posline);
}
