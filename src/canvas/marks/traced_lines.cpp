#include "canvas/marks/traced_lines.h"

#include "base/list_tools.h"
#include "canvas/canvas_scene.h"
#include "canvas/items/line_places.h"

QList<int> linenos_of(const QList<LinePtr>& marked, const QList<LinePtr>& lines) {
  const QSet<LinePtr> wanted(marked.begin(), marked.end());
  QList<int> linenos;
  for (int i = 0; i < lines.size(); ++i)
    if (wanted.contains(lines[i]) && is_on_canvas(lines[i])) linenos += i + 1;
  return linenos;
}

void TracedLines::add_trace_stop_line() {
  if (append_unique_object(scene_.posline_in_file(), trace_stop_lines)) scene_.update();
}

void TracedLines::remove_trace_stop_line() {
  if (trace_stop_lines.removeOne(scene_.posline_in_file())) scene_.update();
}

QList<int> TracedLines::trace_linenos() const {
  return linenos_of(trace_stop_lines, scene_.document().item_line_list_as_codelineno());
}

void TracedLines::set_executed_linenos(const QList<int>& linenos) {
  if (linenos.isEmpty() || !lines_of_run_) {
    lines_of_run_.emplace();
    for (const LinePtr& line : scene_.document().item_line_list_as_codelineno())
      lines_of_run_->emplace_back(line, line->source());
  }
  decltype(executed_lines) executed;
  for (const int number : linenos) {
    if (number < 1 || number > lines_of_run_->size()) continue;
    const auto& [line, source] = lines_of_run_->at(number - 1);
    executed.insert(line, source);
  }
  if (executed == executed_lines) return;
  executed_lines = executed;
  scene_.update();
}

void TracedLines::forget_lines() {
  trace_stop_lines.clear();
  executed_lines.clear();
  if (lines_of_run_) lines_of_run_->clear();
}
