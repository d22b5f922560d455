#include "canvas/editing/text_change.h"

#include <QScrollBar>

#include "base/error_log.h"
#include "base/text_difference.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_view.h"
#include "canvas/canvas_widget.h"
#include "canvas/completion/line_suggestion.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_exchange.h"
#include "canvas/editing/edit_state.h"
#include "canvas/editing/scene_undo.h"
#include "canvas/items/code_line_item.h"
#include "canvas/items/line_places.h"

namespace {

using Kind = SceneUndo::Kind;

// Keeps the lines in sight where they are on the screen.
class HeldView {
 public:
  explicit HeldView(CanvasScene& scene) : view_(scene.view_in_use()) {
    const CanvasGrid& grid = *scene.document().canvas_whole_grid();
    const auto cursor = scene.edit().text_cursor();
    if (cursor && view_.is_item_visible(*cursor->line)) hold(cursor->line);
    for (CodeLine* line : lines_in(grid, view_.visible_scene_rect())) hold(shared(*line));
  }

  void go_back() {
    const auto held = std::ranges::find_if(
        lines_, [](const auto& held_line) { return is_on_canvas(held_line.first); });
    if (held == lines_.end()) return;
    const QPoint moved = place_of(*held->first) - held->second;
    view_.horizontalScrollBar()->setValue(view_.horizontalScrollBar()->value() + moved.x());
    view_.verticalScrollBar()->setValue(view_.verticalScrollBar()->value() + moved.y());
  }

 private:
  void hold(const LinePtr& line) { lines_.emplace_back(line, place_of(*line)); }
  QPoint place_of(const CodeLine& line) const { return view_.mapFromScene(row_of(line).topLeft()); }

  SceneView& view_;
  std::vector<std::pair<LinePtr, QPoint>> lines_;
};

// How many lines of the file stand above. An empty house has a line that is not in it.
int number_above(const LinePtr& line) {
  if (line->kind() != CodeLine::Kind::Placeholder)
    return std::max(line_in_file(line)->codelineno_with_comment() - 1, 0);
  const LinePtr header = get_uphouse(*line)->name_line()->line_mapping();
  return header ? header->codelineno_with_comment() : 0;
}

// Where a place in a text has gone.
int follow_index(int index, QStringView old_text, QStringView text) {
  const auto [start, old_end, end] = difference_of(old_text, text);
  if (index <= start) return index;
  return int(index >= old_end ? index + end - old_end : end);
}

void keep_cursor(CanvasScene& scene, const LineCursor& old, const QString& old_text,
                 const QList<LinePtr>& lines_above) {
  LinePtr line = present_line(old.line);
  int index = line ? follow_index(old.index, old_text, line->text_find()) : 0;
  const auto cursor = scene.edit().text_cursor();
  if (cursor && cursor->line == line) {
    const auto [item, place] = scene.line_items().code_item_at(line, index);
    item->put_cursor_at_index(place);
    return;
  }
  // Another window can have the keyboard for a while, and the line in edit waits for it.
  const bool has_keyboard = scene.view_in_use().hasFocus();
  if (!line) {  // what follows now stands in its place
    const auto above = std::find_if(lines_above.rbegin(), lines_above.rend(),
                                    [](const LinePtr& other) { return is_on_canvas(other); });
    const int number = above == lines_above.rend() ? 0 : (*above)->codelineno_with_comment();
    const auto& lines = scene.document().item_line_list_as_codelineno();
    line = lines.value(std::min<qsizetype>(number, lines.size() - 1));
  }
  if (!has_keyboard)
    scene.edit().return_to({line, index});
  else if (line)
    scene.edit().enter({line, index});
}

// One undo step, during which text cursor and view stay where they are.
void change_lines(CanvasScene& scene, const std::function<void()>& change) {
  if (!scene.jiegou) scene.tihuan_and_arr_whole_grid();
  scene.suggestion().clear_super_completion();
  scene.undo().record_typing();
  HeldView view(scene);
  const auto cursor = scene.edit().cursor_to_keep();
  const QString old_text = cursor ? cursor->line->text_find().toString() : QString();
  const QList<LinePtr> lines_above =
      cursor ? scene.document().item_line_list_as_codelineno().first(number_above(cursor->line))
             : QList<LinePtr>();
  change();
  if (cursor) keep_cursor(scene, *cursor, old_text, lines_above);
  view.go_back();
  scene.view_in_use().return_to_code();
}

}  // namespace

void change_text(CanvasScene& scene, const QString& text) {
  SceneUndo& undo = scene.undo();
  bool fits = false;  // before the text cursor moves, with which unused blanks can go
  const auto change = [&] {
    const int step_count = scene.canvas_widget()->undo_stack.index();
    undo.record_more(Kind::change_items_all_scope, [&] { take_text(scene.document(), text); });
    fits = undo.recorded_text() == text;
    if (fits) return;  // other line ends are no edit of a line
    const bool is_own_step = scene.canvas_widget()->undo_stack.index() == step_count;
    const Kind kind = is_own_step ? Kind::change_items_all_scope : Kind::leave_line;
    undo.push_undo_command(UndoState(kind), UndoState(kind));
    fits = undo.recorded_text() == text;
  };
  change_lines(scene, change);
  if (fits) return;
  log_error("A changed text did not fit the canvas; the canvas was made anew from it.");
  scene.create_canvas_scene_content_from_py(text);
}

void exchange_lines(CanvasScene& scene, const QList<LineExchange>& exchanges) {
  change_lines(scene, [&] {
    scene.undo().record_more(Kind::change_items_all_scope,
                             [&] { exchange_lines(scene.document(), exchanges); });
  });
}
