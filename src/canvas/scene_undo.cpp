#include "canvas/scene_undo.h"

#include <QScopedValueRollback>
#include <QUndoStack>

#include "base/error_log.h"
#include "base/text_difference.h"
#include "canvas/canvas_data_window.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/edit_command.h"
#include "canvas/items/code_line_item.h"
#include "canvas/line_places.h"

void SceneUndo::record(Kind kind, const std::function<void()>& edit) {
  if (is_recording_) return edit();
  record_typing();
  const QScopedValueRollback recording(is_recording_, true);
  edit();
  scene_.changed_layer_lists_check_subitems_and_boundary();
  push_edit(kind);
}

void SceneUndo::record_typing() {
  if (is_recording_) return;
  scene_.edit().replace_unprintable();
  scene_.follow_typing();
  push_edit(Kind::replace_content_of_lines);
}

void SceneUndo::push_edit(Kind kind) {
  if (scene_.inundo || scene_.folder_canvas_scene) return;
  const LineEdit edit = scene_.document().take_edit();
  if (!edit.is_empty()) push_undo_command({kind, edit.before}, {kind, edit.after});
}

void SceneUndo::push_undo_command(UndoState old_state, UndoState new_state) {
  scene_.after_search_no_change = false;
  if (new_state.kind != Kind::item) {
    const QString text = scene_.document().text();
    const auto [start, old_end, new_end] = difference_of(recorded_text_, text);
    old_state.py_start = new_state.py_start = start;
    old_state.py_end = new_end;
    new_state.py_end = old_end;
    old_state.py_text = recorded_text_.sliced(start, old_end - start);
    new_state.py_text = text.sliced(start, new_end - start);
    recorded_text_ = text;
    scene_.saving().write(text);
  }
  scene_.canvas_widget()->undo_stack.push(new CanvasEditCommand(&scene_, old_state, new_state));
}

void SceneUndo::undo() {
  record_typing();
  scene_.canvas_widget()->undo_stack.undo();
}

void SceneUndo::redo() {
  record_typing();
  scene_.canvas_widget()->undo_stack.redo();
}

void SceneUndo::restore_state(const UndoState& state) {
  if (state.kind == Kind::item) {
    if (CanvasCodeLineItem* item = scene_.line_items().first_code_item(state.colored_line))
      item->setDefaultTextColor(state.color);
    return;
  }
  const bool was_in_edit = scene_.edit().text_cursor().has_value();
  scene_.highlighted_text().clear();
  scene_.edit().leave();
  const QScopedValueRollback undoing(scene_.inundo, true);
  scene_.after_search_no_change = false;
  QString expected = recorded_text_;
  expected.replace(state.py_start, state.py_end - state.py_start, state.py_text);

  // The first line that changes, behind what changes in it; else the line above those that go.
  Place place;
  if (!state.replace_content_of_lines.isEmpty()) {
    const auto& [line, source] = state.replace_content_of_lines.first();
    const auto end = difference_of(line->source(), source).new_end;
    place = {line, std::max(int(end - (source.size() - source.trimmed().size())), 0)};
  } else if (!state.add_items.isEmpty()) {
    place.line = state.add_items.first().line;
  } else if (!state.del_items.isEmpty()) {
    place.line = scene_.document().get_item_line_by_lineno_in_pyfile(
        std::max(state.del_items.first()->codelineno_with_comment() - 1, 1));
  }
  bring_back_lines(state);
  check_text(expected);
  scene_.saving().write(expected);
  show(place, was_in_edit, state);
}

void SceneUndo::bring_back_lines(const UndoState& state) {
  CanvasJsonWindow& helpers = *scene_.canvas_widget()->json_window();
  helpers.del_canvas_items_from_undo(state);
  helpers.recover_canvas_items_from_undo(state);
  helpers.set_indent_and_x_for_lines(state);
  scene_.changed_layer_lists_check_subitems_and_boundary();
  divide_columns(scene_.document(), state);
  for (const auto& picture : state.pictures)
    scene_.recover_insert_pixmap_item(CanvasScene::deepcopy_item(*picture));
  scene_.changed_layer_lists_check_subitems_and_boundary();
  scene_.document().take_edit();
}

// Whatever went wrong, the text is right. Only places chosen by hand are lost then.
void SceneUndo::check_text(const QString& expected) {
  if (scene_.document().text() == expected) {
    recorded_text_ = expected;
    return;
  }
  log_error("An undo step did not fit the canvas; the canvas was made anew from its text.");
  scene_.create_canvas_scene_content_from_py(expected);
}

void SceneUndo::show(const Place& place, bool was_in_edit, const UndoState& state) {
  CanvasView& view = *scene_.first_canvas_view();
  if (state.pos_point && !scene_.canvas_widget()->stop_jump) {
    const QPointF middle = QPointF(view.viewport()->rect().center()) / view.transform().m11();
    view.centerOn(*state.pos_point + middle);
    scene_.posline = state.show_pos_item_line;
    view.jump_to_item_line(scene_.posline);
  } else if (is_on_canvas(place.line)) {
    if (was_in_edit) return scene_.edit().enter({place.line, place.index});
    scene_.posline = place.line;
    view.jump_to_item_line(place.line);
  }
}
