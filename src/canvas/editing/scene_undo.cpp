#include "canvas/editing/scene_undo.h"

#include <QScopedValueRollback>
#include <QUndoStack>

#include "base/error_log.h"
#include "base/text_difference.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"
#include "canvas/editing/edit_command.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/highlighted_text.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/editing/scene_saving.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"
#include "canvas/scene_view.h"

namespace {

bool shows_same(const PicturePlaces& pictures, const PicturePlaces& others) {
  return std::ranges::equal(pictures, others, [](const auto& picture, const auto& other) {
    return picture.first == other.first &&
           picture.second->toPlainText() == other.second->toPlainText();
  });
}

}  // namespace

LineEdit SceneUndo::record(Kind kind, const std::function<void()>& edit) {
  record_typing();
  const auto cursor = scene_.edit().text_cursor();
  const LineEdit changes = record_more(kind, edit);
  if (cursor && !is_recording_) scene_.edit().stay_at(*cursor);
  return changes;
}

LineEdit SceneUndo::record_more(Kind kind, const std::function<void()>& edit,
                                const UndoCursors& cursors) {
  if (is_recording_) {
    edit();
    return {};
  }
  const QScopedValueRollback recording(is_recording_, true);
  edit();
  for (const LinePtr& line : scene_.pictures().changed_lines()) old_line_stored(line);
  scene_.changed_layer_lists_check_subitems_and_boundary();
  const LineEdit changes = scene_.document().take_edit();
  if (!changes.after.del_items.isEmpty()) scene_.highlighted_text().clear();  // they may be in it
  if (push_edit(kind, changes, cursors) || kind != Kind::replace_content_of_lines) return changes;
  const QUndoStack& stack = scene_.canvas_widget()->undo_stack;
  if (const auto* typing = dynamic_cast<const CanvasEditCommand*>(stack.command(stack.index() - 1)))
    typing->add_arrangement(changes);
  return changes;
}

void SceneUndo::take_back(const LineEdit& edit) {
  record_typing();
  const QScopedValueRollback recording(is_recording_, true);
  bring_back_lines({Kind::change_items_all_scope, edit.before});
  push_edit(Kind::change_items_all_scope, {edit.after, edit.before});
}

void SceneUndo::record_typing() {
  if (is_recording_) return;
  scene_.edit().sanitize_text();
  scene_.follow_typing();
  if (!push_edit(Kind::replace_content_of_lines, scene_.document().take_edit()))
    scene_.saving().follow_typing();
}

void SceneUndo::set_color(const LinePtr& line, const QColor& color) {
  record_typing();
  UndoState old_state(Kind::item);
  old_state.colored_line = line;
  old_state.color = scene_.line_items().first_code_item(line)->fix_color;
  UndoState new_state = old_state;
  new_state.color = color;
  push_undo_command(old_state, new_state);
  scene_.line_items().set_color(line, color);
}

void SceneUndo::old_line_stored(const LinePtr& line) {
  if (old_pictures_.contains(line)) return;
  old_pictures_[line] = std::make_shared<PicturePlaces>(ScenePictures::pictures_of(*line));
}

// False when all lines show the pictures that they had.
bool SceneUndo::take_pictures(UndoState& old_state, UndoState& new_state) {
  bool has_others = false;
  old_state.pictures = std::exchange(old_pictures_, {});
  old_state.pictures.removeIf([&](const auto& entry) {
    auto now = std::make_shared<PicturePlaces>(ScenePictures::pictures_of(*entry.key()));
    has_others |= !shows_same(*entry.value(), *now);
    if (entry.value()->empty() && now->empty()) return true;
    new_state.pictures[entry.key()] = std::move(now);
    return false;
  });
  return has_others;
}

bool SceneUndo::push_edit(Kind kind, const LineEdit& edit, const UndoCursors& cursors) {
  UndoState old_state(kind, edit.before);
  old_state.cursor = cursors.undone;
  UndoState new_state(kind, edit.after);
  new_state.cursor = cursors.redone;
  const bool has_other_pictures = take_pictures(old_state, new_state);
  if (edit.is_empty() && !has_other_pictures) return false;
  if (!inundo) {
    recorded_text_.add(edit, scene_.document(), old_state, new_state);
    push(old_state, new_state);
  } else {
    scene_.text_has_changed();
    scene_.saving().write_soon();  // tells who follows the text
  }
  return true;
}

void SceneUndo::push_undo_command(const UndoState& old_state, const UndoState& new_state) {
  if (inundo) return;
  if (new_state.kind != Kind::item)
    recorded_text_.take(scene_.document().text(), old_state, new_state);
  push(old_state, new_state);
}

void SceneUndo::push(const UndoState& old_state, const UndoState& new_state) {
  scene_.text_has_changed();
  scene_.add_line_to_past_line_list(place_of(new_state, {}).line);
  if (new_state.kind != Kind::item) scene_.saving().write_soon();
  scene_.canvas_widget()->undo_stack.push(new CanvasEditCommand(&scene_, old_state, new_state));
}

void SceneUndo::begin_with(const QString& text) {
  recorded_text_.begin_with(text);
  old_pictures_.clear();
  scene_.canvas_widget()->undo_stack.clear();
}

void SceneUndo::undo() { go(&QUndoStack::canUndo, &QUndoStack::undo); }
void SceneUndo::redo() { go(&QUndoStack::canRedo, &QUndoStack::redo); }

void SceneUndo::go(bool (QUndoStack::*can)() const, void (QUndoStack::*step)()) {
  record_typing();
  QUndoStack& stack = scene_.canvas_widget()->undo_stack;
  if (!(stack.*can)()) return;
  cursor_ = scene_.edit().text_cursor();
  scene_.edit().leave(cursor_ ? cursor_->line : nullptr);
  place_ = cursor_ ? Place{cursor_->line, {}, cursor_->index} : Place();
  (stack.*step)();
  check_text();
  show(std::exchange(place_, {}), std::exchange(cursor_, {}));
}

void SceneUndo::restore_state(const UndoState& state) {
  const QScopedValueRollback undoing(inundo, true);
  scene_.text_has_changed();
  if (state.kind == Kind::item) {
    scene_.line_items().set_color(state.colored_line, state.color);
    if (!cursor_) place_ = {state.colored_line};
    return;
  }
  scene_.highlighted_text().clear();
  if (const Place place = place_of(state, cursor_); place.line || place.number) place_ = place;
  recorded_text_.restore(state);
  bring_back_lines(state);
  scene_.saving().write_soon();
}

void SceneUndo::bring_back_lines(const UndoState& state) {
  const Arrangement arrangement = arrangement_of(scene_.document());
  scene_.document().take_lines(state.del_items);
  put_back(scene_.document(), state.add_items);
  set_contents(scene_.document(), state.replace_content_of_lines);
  scene_.changed_layer_lists_check_subitems_and_boundary();
  arrange(scene_.document(), arrangement, state);
  for (const auto& [line, pictures] : state.pictures.asKeyValueRange())
    scene_.pictures().show(line, *pictures);
  scene_.changed_layer_lists_check_subitems_and_boundary();
  scene_.document().take_edit();
}

// Whatever went wrong, the text is right. Only places chosen by hand are lost then.
void SceneUndo::check_text() {
  const QString text = recorded_text();
  if (scene_.document().text() == text) return;
  scene_.document().take_line_ends(text);  // another program may have changed them
  if (scene_.document().text() == text) return;
  log_error("An undo step did not fit the canvas; the canvas was made anew from its text.");
  scene_.create_canvas_scene_content_from_py(text);
  constexpr int duration = 6000;
  scene_.main_window().show_message(
      scene_.canvas_widget(),
      ui_text("The text is right, but earlier steps can't be undone any more.",
              "文本已正确恢复，但之前的步骤无法再撤销。"),
      duration);
}

// The first line that changes, behind what changes in it or where the cursor is; else the first
// that comes, or the line above those that go.
SceneUndo::Place SceneUndo::place_of(const UndoState& state,
                                     const std::optional<LineCursor>& cursor) {
  // An empty house gets another placeholder.
  if (state.cursor && state.cursor->line->kind() != CodeLine::Kind::Placeholder)
    return {state.cursor->line, state.cursor->line->codelineno_with_comment(), state.cursor->index};
  if (!state.replace_content_of_lines.isEmpty()) {
    const auto& [line, source] = state.replace_content_of_lines.first();
    const qsizetype text_start = indentation_length(source);
    const bool is_only_indented = line->text_find() == QStringView(source).sliced(text_start);
    qsizetype index = difference_of(line->source(), source).new_end - text_start;
    if (cursor && is_only_indented) {
      index = cursor->index;
    } else if (cursor && line_in_file(cursor->line) == line) {  // behind the change it stays there
      const qsizetype growth = source.size() - text_start - line->text_find().size();
      index = std::max(index, cursor->index + growth);
    }
    return {line, line->codelineno_with_comment(), int(std::max<qsizetype>(index, 0))};
  }
  if (!state.add_items.isEmpty())
    return {state.add_items.first().line, state.add_items.first().number};
  if (!state.del_items.isEmpty())
    return {nullptr, state.del_items.first()->codelineno_with_comment() - 1};
  return {state.pictures.isEmpty() ? nullptr : state.pictures.begin().key()};
}

void SceneUndo::show(Place place, const std::optional<LineCursor>& cursor) {
  if (!is_on_canvas(place.line)) {
    if (!place.number) return;
    const CanvasDocument& document = scene_.document();
    const int last = int(document.item_line_list_as_codelineno().size());
    place.line =
        last > 0 ? document.get_item_line_by_lineno_in_pyfile(std::clamp(*place.number, 1, last))
                 : document.structure_house()->list0().first()->list0().first();
  }
  // Of a header the line in which the user was, or the one that he sees.
  SceneView& view = scene_.view_in_use();
  const LinePtr other = get_another_name_line(*place.line);
  if (other && (cursor ? cursor->line == other : view.is_item_visible(*other))) place.line = other;
  if (cursor) return scene_.edit().enter({place.line, place.index});
  scene_.posline = place.line;
  view.jump_to_item_line(place.line);
}
