#pragma once

#include <QGraphicsScene>

#include "canvas/canvas_host.h"
#include "canvas/canvas_layout.h"
#include "canvas/document/canvas_document.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/line_clipboard.h"
#include "canvas/editing/line_placer.h"
#include "canvas/editing/scene_columns.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_pointer.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/line_items.h"
#include "canvas/layout/box_search.h"
#include "canvas/marks/breakpoints.h"
#include "canvas/marks/scene_marks.h"
#include "canvas/marks/scene_painter.h"
#include "canvas/marks/traced_lines.h"
#include "canvas/scene_state.h"
#include "canvas/search/scene_navigation.h"
#include "canvas/search/scene_search.h"
#include "canvas/search/scene_words.h"

class CanvasView;
class CanvasWidget;

// The scene of one canvas: a Python file, the folders of a project, or the AI area. It joins the
// parts that do the work and shares its state with whoever works on the canvas.
class CanvasScene : public QGraphicsScene, public SceneState {
  Q_OBJECT
 public:
  // Shows itself in the view, which owns it.
  CanvasScene(CanvasWidget* widget, CanvasView* view, bool is_folder_canvas = false);
  ~CanvasScene() override;

  const bool folder_canvas_scene;
  bool ai_canvas_scene = false;  // the AI area is a folder canvas, too
  bool cfg_scene = false;

  CanvasHost& main_window() const { return host_; }
  CanvasWidget* canvas_widget() const { return canvas_widget_; }
  CanvasView* first_canvas_view() const { return first_canvas_view_; }
  SceneView& view_in_use() const;

  CanvasDocument& document() { return document_; }
  const CanvasDocument& document() const { return document_; }
  LineItems& line_items() { return line_items_; }
  CanvasLayout& layout() { return layout_; }
  SceneMarks& marks() { return marks_; }
  SceneColumns& columns() { return columns_; }
  EditState& edit() { return edit_; }
  SceneUndo& undo() { return undo_; }
  ScenePictures& pictures() { return pictures_; }
  LineClipboard& clipboard() { return clipboard_; }
  LinePlacer& placer() { return placer_; }
  HighlightedText& highlighted_text() { return highlighted_text_; }
  SceneSaving& saving() { return saving_; }
  SceneNavigation& navigation() { return navigation_; }
  SceneSearch& search() { return search_; }
  Breakpoints& breakpoints() { return breakpoints_; }

  // Loading
  void create_canvas_scene_content_from_py(const QString& text, bool build = true);
  void create_empty_canvas_scene_content() { create_canvas_scene_content_from_py({}); }
  void tihuan_and_arr_whole_grid();
  void tihuan_lines_items_without_show(const QList<LinePtr>& lines);
  void arr_whole_grid_only();
  // Leaves an empty canvas without a file. Hides the toolkit's operation, which only drops items.
  void clear();

  // Who holds whom
  LinePtr upitem(const CanvasItem& item) const;
  QList<CanvasItem*> items_of(const LinePtr& line) { return line_items_.items_of(line); }
  LinePtr line_at(const QPointF& point) const;
  // Menus and the like work on it from now on, and on its column and house.
  void set_posline(const LinePtr& line);
  // Where the file has it: of a header the line that stays when its house goes. None on the name of
  // the file.
  LinePtr posline_in_file() const;
  // The function or class that is meant there: on a header the one that begins with it.
  HousePtr function_at_posline() const;

  // Marking, settling, layout
  void changed_add_item(const BoxPtr& box) { document_.changed_add_item(box); }
  void changed_layer_lists_check_subitems_and_boundary();
  void all_items_up_column_arrange_subitems_and_check_boundary() {
    changed_layer_lists_check_subitems_and_boundary();
  }
  void fix_item_lineY_and_column_group_for_house(const HousePtr& house);
  // After a key press in a line: houses and whatever need not move wait until the line is left.
  void follow_typing();
  void update_view_blank_when_move();
  // After the layout has changed.
  void show_layout();
  // Hides the toolkit's operation, which forgets the whole picture when a part is painted first.
  void update(const QRectF& rect = {});

  // Columns and places chosen by the user
  void recreate_column_group_from_line(const LinePtr& line) {
    columns_.recreate_column_group_from_line(line);
  }
  void combine_column_by_pressmouse() { columns_.combine_column_by_pressmouse(); }
  void show_as_multiple_column_groups_for_poshouse() {
    columns_.show_as_multiple_column_groups_for_poshouse();
  }
  void show_as_single_column_group_for_poshouse() {
    columns_.show_as_single_column_group_for_poshouse();
  }
  void save_columns_structure_for_poshouse_when_single_column() {
    columns_.save_columns_structure_for_poshouse_when_single_column();
  }
  void update_item_lineY_for_poshouse_manual() { columns_.update_item_lineY_for_poshouse_manual(); }
  void start_fix_y_line_manual1() { columns_.start_fix_y_line_manual(SceneColumns::Column); }
  void start_fix_y_line_manual2() {
    columns_.start_fix_y_line_manual(SceneColumns::ColumnAndRight);
  }
  void start_fix_y_line_manual3() {
    columns_.start_fix_y_line_manual(SceneColumns::ColumnsOfStrip);
  }
  void yidong_column_to_line(const LinePtr& line) { columns_.yidong_column_to_line(line); }

  // Pictures
  void create_pixmap_item() { pictures_.create_pixmap_item(); }
  void recover_insert_pixmap_item(CanvasItemPtr item) {
    pictures_.recover_insert_pixmap_item(std::move(item));
  }
  void All_instead_line_use_pic_item() { pictures_.All_instead_line_use_pic_item(); }
  static CanvasItemPtr deepcopy_item(const CanvasItem& item) {
    return ScenePictures::deepcopy_item(item);
  }
  void to_pic(const QString& file, const std::function<void(bool)>& done) {
    pictures_.to_pic(file, done);
  }

  // Editing
  void focus_out_text_item(CanvasCodeLineItem* item) { edit_.focus_out_text_item(item); }
  void set_now_cursor_info(CanvasItem* item, int index) { edit_.set_now_cursor_info(item, index); }
  std::optional<SceneEdit::Cursor> get_cursor_info_of_moving(int n) const {
    return edit_.get_cursor_info_of_moving(n);
  }
  void make_sure_posline() { edit_.make_sure_posline(); }
  void out_guding() { edit_.out_guding(); }
  int calculate_directions() const { return edit_.calculate_directions(); }
  void clear_super_completion() { edit_.clear_super_completion(); }
  void push_undo_command(const UndoState& old_state, const UndoState& new_state) {
    undo_.push_undo_command(old_state, new_state);
  }
  LinesState::Content get_line_items_info_for_recover_position(const LinePtr& line) const {
    return undo_.get_line_items_info_for_recover_position(line);
  }
  void old_line_stored(const LinePtr& line) { undo_.old_line_stored(line); }
  void changed_lines_push_in_undo() { undo_.changed_lines_push_in_undo(); }
  void changed_line_write_in_undo(const QList<LinesState::Content>& before,
                                  const QList<LinesState::Content>& after) {
    undo_.changed_line_write_in_undo(before, after);
  }
  bool inhighlight() const { return !highlighted_text_.is_empty(); }
  void dis_high_light() { highlighted_text_.clear(); }
  void show_same_text_at_cursor() { search_.show_same_text_at_cursor(); }

  // Lines that are cut, copied, pasted, dragged or deleted
  void paste_stored_item_lines(bool into_edit = true, bool show = true) {
    placer_.paste_stored_item_lines(into_edit, show);
  }
  void voice_paste() { paste_stored_item_lines(); }
  void control_click_single_func() { paste_stored_item_lines(); }
  void copy_stored_item_lines_add_voice() { placer_.copy_stored_item_lines_add_voice(); }
  LinePlacer::Placement get_insert_position(const QPointF& point, const LinePtr& line) const {
    return placer_.get_insert_position(point, line);
  }
  void fangzhi_items_followed(const LinePlacer::Placement& placement) {
    placer_.fangzhi_items_followed(placement);
  }
  void insert_flow_houses3_into_canvas_scene(const LinePlacer::Placement& placement) {
    placer_.insert_flow_houses3_into_canvas_scene(placement);
  }
  QList<LinePtr> create_item_lines_in_column(const QString& text, const ColumnPtr& column,
                                             const LinePtr& after, int left_indent = 0) {
    return placer_.create_item_lines_in_column(text, column, after, left_indent);
  }
  void voice_move_house() { placer_.voice_move_house(); }
  void delete_act() { clipboard_.delete_act(); }
  void cut_itemss() { clipboard_.cut_itemss(); }
  QString copy_words_flag_fun() { return clipboard_.copy_words_flag_fun(); }
  QString voice_copy() { return copy_words_flag_fun(); }
  void copy_content_of_house() { clipboard_.copy_content_of_house(); }
  QString copy_with_content_of_house() { return clipboard_.copy_with_content_of_house(); }
  void add_text_to_clipboard(const QString& text) { clipboard_.add_text_to_clipboard(text); }
  void copy_shiqu(const QString& word, const QString& picked, const LinePtr& line) {
    placer_.copy_shiqu(word, picked, line);
  }
  void mouseMove_drag_handle() { placer_.mouseMove_drag_handle(); }
  void voice_indent() { placer_.voice_indent(); }
  void voice_dedent() { placer_.voice_dedent(); }
  // Ends what is under way: what follows the pointer goes back.
  void cancel_action();

  // The file
  bool canvas_scene_to_py_complete(bool wait = true) {
    return saving_.canvas_scene_to_py_complete(wait);
  }
  void canvas_scene_to_another_py() { saving_.canvas_scene_to_another_py(); }
  bool save_python_file_for_canvas_scene() { return saving_.save_python_file_for_canvas_scene(); }

  // Jumps, tips and errors
  void add_line_to_past_line_list(const LinePtr& line) {
    navigation_.add_line_to_past_line_list(line);
  }
  void jump_to_past_edit_line(int direction = 1) { navigation_.jump_to_past_edit_line(direction); }
  void search_item_line_items_has_define() { navigation_.search_item_line_items_has_define(); }
  void get_and_show_define_position(const SoughtName& sought) {
    navigation_.get_and_show_define_position(sought);
  }
  void show_users_of_pos_func() { navigation_.show_users_of_pos_func(); }
  void show_tips_of_syntax();

  // Traced runs
  void add_trace_stop_line() { traced_lines_.add_trace_stop_line(); }
  void remove_trace_stop_line() { traced_lines_.remove_trace_stop_line(); }
  // The numbers of the lines with a trace stop, ascending.
  QList<int> trace_linenos() const { return traced_lines_.trace_linenos(); }
  // Lines that have run; the numbers are those at the last call without any, which removes all.
  void set_executed_linenos(const QList<int>& linenos) {
    traced_lines_.set_executed_linenos(linenos);
  }

  // The debugger
  void set_breakpoint() { breakpoints_.set_breakpoint(); }
  void cancel_breakpoint() { breakpoints_.cancel_breakpoint(); }
  void clear_all_breakpoints() { breakpoints_.clear_all_breakpoints(); }

  // Words
  void collect_classfied_words_of_onefile_to_complete() {
    words_.collect_classfied_words_of_onefile_to_complete();
  }

  // Coordinates
  QPointF scene_pos_to_main_window_pos(const QPointF& point) const;
  QPoint scene_point_to_screen_point(double x, double y) const;
  // Where popups open: below the text cursor of the line in edit, and right of it.
  std::pair<QPoint, QPoint> get_show_both_word_point() const;

  // Also called by items, for keys that concern more than their own text.
  void keyPressEvent(QKeyEvent* event) override;

 protected:
  bool event(QEvent* event) override;
  void drawBackground(QPainter* painter, const QRectF& exposed) override;
  void drawForeground(QPainter* painter, const QRectF& exposed) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;
  void helpEvent(QGraphicsSceneHelpEvent* event) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;

 private:
  void take_item_texts();
  void make_room();
  void follow(const DocumentChange& change);

  CanvasHost& host_;
  CanvasWidget* const canvas_widget_;
  CanvasView* const first_canvas_view_;

  CanvasDocument document_;
  LineItems line_items_{*this};
  CanvasLayout layout_{document_};
  SceneMarks marks_{*this};
  SceneColumns columns_{*this};
  ScenePictures pictures_{*this};
  ScenePainter painter_{*this};
  SceneSaving saving_{*this};
  SceneUndo undo_{*this};
  EditState edit_{*this};
  HighlightedText highlighted_text_{*this};
  SceneSearch search_{*this};
  SceneWords words_{*this};
  SceneNavigation navigation_{*this};
  TracedLines traced_lines_{*this};
  Breakpoints breakpoints_{*this};
  LineClipboard clipboard_{*this};
  LinePlacer placer_{*this};
  ScenePointer pointer_{*this};
};
