#include "assist/debugging/run_edges.h"

#include "canvas/canvas_host.h"
#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/canvas_tree.h"

void open_cfg_target_scene(CanvasHost& host, const TraceTargets& targets,
                           const std::function<void(CanvasScene&)>& then) {
  host.open_py_file(targets.trace_target_file,
                    [then](CanvasWidget* canvas) { then(*canvas->canvas_scene()); });
}

void extend_runed_edges(const CanvasScene& cfg_target_scene, RunRecords& records) {
  const CanvasDocument& document = cfg_target_scene.document();
  QList<GraphEdge> new_edges;
  for (const auto& [line_number, called_line] : records.runed_edges) {
    const LinePtr line = document.get_item_line_by_lineno_in_pyfile(line_number);
    if (!line || line->linetype() != -1) continue;
    const HousePtr house = get_house_of_item(*line);
    if (house && house != document.structure_house())
      new_edges += {house->name_line()->codelineno_with_comment(), line_number};
  }
  records.runed_edges += new_edges;
}
