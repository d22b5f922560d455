#include "shell/search/project_jumps.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/document/line_names.h"
#include "canvas/search/scene_navigation.h"
#include "shell/canvases/canvas_registry.h"

void jump_and_show_line(CanvasRegistry& registry, const LinePtr& item_line) {
  BoxPtr grid = item_line;
  while (const BoxPtr around = grid ? grid->upitem() : nullptr) grid = around;
  for (CanvasWidget* canvas : registry.canvas_widgets()) {
    CanvasScene& scene = *canvas->canvas_scene();
    if (scene.document().canvas_whole_grid() != grid) continue;
    registry.show_hidden_canvas(canvas);
    scene.navigation().jump_to_line(item_line);
  }
}

QList<FoundDefinition> search_all_canvas_scenes_for_func_created(const CanvasRegistry& registry,
                                                                 const QString& name) {
  QList<FoundDefinition> found;
  for (const CanvasWidget* canvas : registry.canvas_widgets()) {
    const CanvasDocument& document = canvas->canvas_scene()->document();
    for (const HousePtr& house : document.get_all_flow_house_from_canvas_scene()) {
      const LinePtr& line = house->name_line();
      const LineNames names = names_of_line(document, *line);
      const auto add = [&](const auto& created) {
        if (created.name == name) found += {line, canvas->windowTitle()};
      };
      std::ranges::for_each(names.func_creat, add);
      std::ranges::for_each(names.class_creat, add);
    }
  }
  return found;
}
