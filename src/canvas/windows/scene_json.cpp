#include "canvas/windows/scene_json.h"

#include "base/ordered_json.h"
#include "canvas/canvas_scene.h"
#include "canvas/editing/scene_pictures.h"
#include "canvas/items/picture_item.h"

QString canvas_scene_to_json(const CanvasScene& scene) {
  JsonArray items;
  for (const LinePtr& line : scene.document().item_line_list_as_codelineno()) {
    items += JsonObject{{"type", "line"},
                        {"lineno", line->codelineno_with_comment()},
                        {"indent", line->indent()},
                        {"white_space", line->white_space().toString()},
                        {"text", line->text_find().toString()},
                        {"x", line->left()},
                        {"y", line->top()}};
    for (const auto& [index, picture] : ScenePictures::pictures_of(*line)) {
      items += JsonObject{{"type", "picture"},
                          {"lineno", line->codelineno_with_comment()},
                          {"indent", line->indent()},
                          {"index", index},
                          {"file", static_cast<const PictureItem&>(*picture).file_path},
                          {"x", picture->graphics().x()},
                          {"y", picture->graphics().y()}};
    }
  }
  const QSizeF size = scene.sceneRect().size();
  return json_text(
      JsonObject{{"canvas_size", JsonArray{size.width(), size.height()}}, {"items", items}});
}
