#include "canvas/marks/breakpoints.h"

#include "base/list_tools.h"
#include "canvas/canvas_scene.h"
#include "canvas/items/line_places.h"
#include "canvas/marks/traced_lines.h"

void Breakpoints::set_breakpoint() {
  QList<LinePtr>& lines = breakpoint_lines;
  if (!append_unique_object(scene_.posline_in_file(), lines)) return;
  std::ranges::sort(lines, {}, &CodeLine::codelineno_with_comment);
  tell_change();
}

void Breakpoints::cancel_breakpoint() {
  if (breakpoint_lines.removeOne(scene_.posline_in_file())) tell_change();
}

void Breakpoints::clear_all_breakpoints() {
  if (!std::exchange(breakpoint_lines, {}).isEmpty()) tell_change();
}

void Breakpoints::forget_lines() {
  clear_all_breakpoints();
  pause_line = nullptr;
}

void Breakpoints::tell_change() {
  scene_.update();
  scene_.main_window().breakpoints_changed(scene_);
}

void Breakpoints::begin_run() { lines_of_run_ = scene_.document().item_line_list_as_codelineno(); }

void Breakpoints::join_run() {
  if (!lines_of_run_) begin_run();
}

const QList<LinePtr>& Breakpoints::lines_of_program() const {
  return lines_of_run_ ? *lines_of_run_ : scene_.document().item_line_list_as_codelineno();
}

QList<int> Breakpoints::breakpoint_linenos() const {
  return linenos_of(breakpoint_lines, lines_of_program());
}

void Breakpoints::move_breakpoints(const QList<int>& stop_linenos) {
  const QList<LinePtr>& lines = lines_of_program();
  if (lines != scene_.document().item_line_list_as_codelineno()) return;
  const QList<int> linenos = breakpoint_linenos();
  for (qsizetype i = 0; i < std::min(linenos.size(), stop_linenos.size()); ++i) {
    const LinePtr stop = lines.value(stop_linenos[i] - 1);
    if (stop_linenos[i] == linenos[i] || !is_on_canvas(stop)) continue;
    breakpoint_lines.removeOne(lines[linenos[i] - 1]);
    append_unique_object(stop, breakpoint_lines);
  }
  scene_.update();
}

LinePtr Breakpoints::show_pause(int lineno) {
  const LinePtr line = lines_of_program().value(lineno - 1);
  pause_line = is_on_canvas(line) ? line : nullptr;
  if (pause_line) scene_.forget_found_line();  // which looks the same
  scene_.update();
  return pause_line;
}

void Breakpoints::follow(const DocumentChange& change) {
  const auto has_breakpoint = [&lines = breakpoint_lines](const LinePtr& line) {
    return lines.contains(line);
  };
  if (std::ranges::any_of(change.added, has_breakpoint) ||
      std::ranges::any_of(change.removed, has_breakpoint))
    tell_change();
}
