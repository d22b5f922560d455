#include "canvas/traced_lines.h"

#include "base/list_tools.h"
#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/line_places.h"

// Of a header the line in the file, which stays when its house goes.
LinePtr TracedLines::current_line() const {
  const LinePtr line = present_line(scene_.posline);
  return can_be_edited(line) ? line_in_file(line) : nullptr;
}

void TracedLines::add_trace_stop_line() {
  if (append_unique_object(current_line(), scene_.trace_stop_lines)) scene_.update();
}

void TracedLines::remove_trace_stop_line() {
  if (scene_.trace_stop_lines.removeOne(current_line())) scene_.update();
}

QList<int> TracedLines::trace_linenos() const {
  QList<int> linenos;
  for (const LinePtr& line : scene_.trace_stop_lines) {
    const int number = line->codelineno_with_comment();
    if (number > 0 && is_on_canvas(line)) linenos += number;
  }
  std::ranges::sort(linenos);
  return linenos;
}

void TracedLines::set_executed_linenos(const QList<int>& linenos) {
  if (linenos.isEmpty() || !lines_of_run_) {
    lines_of_run_.emplace();
    for (const LinePtr& line : scene_.document().item_line_list_as_codelineno())
      lines_of_run_->emplace_back(line, line->source());
  }
  decltype(scene_.executed_lines) executed;
  for (const int number : linenos) {
    if (number < 1 || number > lines_of_run_->size()) continue;
    const auto& [line, source] = lines_of_run_->at(number - 1);
    executed.insert(line, source);
  }
  if (executed == scene_.executed_lines) return;
  scene_.executed_lines = executed;
  scene_.update();
}

void TracedLines::forget_lines() {
  if (lines_of_run_) lines_of_run_->clear();
}
