#include "canvas/found_line.h"

#include "canvas/canvas_scene.h"
#include "canvas/canvas_widget.h"
#include "canvas/items/line_places.h"

FoundLine found_line(CanvasScene& scene, const LinePtr& line) {
  return {&scene, line, scene.canvas_widget()->windowTitle()};
}

Result<LinePtr> line_on_canvas(const FoundLine& found) {
  if (!found.scene)
    return Error{
        ui_text("canvas_scene has been deleted, please search again", "画布已被删除，请重新搜索")};
  const LinePtr line = present_line(found.line.lock());
  if (!line)
    return Error{ui_text("Code line pos changed or deleted yet.!.", "代码行已移动或已删除。")};
  return line;
}
