#include "assist/questions/code_for_question.h"

#include "canvas/canvas_scene.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/py_output.h"
#include "canvas/editing/edit_state.h"
#include "canvas/items/line_places.h"

namespace {

// The keyboard can be elsewhere by now, such as in the question.
LinePtr edited_line(const CanvasScene& scene) {
  const LinePtr line = present_line(scene.posline ? scene.posline : scene.edit().posline_store);
  return can_be_edited(line) ? line_in_file(line) : nullptr;
}

// On a header the function that begins with it.
HousePtr edited_house(const CanvasScene& scene) {
  const LinePtr line = edited_line(scene);
  if (!line) return nullptr;
  const HousePtr begun = line->house();
  return begun ? begun : get_uphouse(*line);
}

QString code_of(const House& house) {
  QString code;
  if (const LinePtr header = house.name_line()->line_mapping())
    item_line_output_to_py_for_update_py_only(*header, code);
  house_output_to_py_for_update_py_only(house, code);
  return code.chopped(1);
}

}  // namespace

QString edited_code_line(const CanvasScene& scene) {
  const LinePtr line = edited_line(scene);
  return line ? line->text_find().toString() : QString();
}

QString edited_code_function(const CanvasScene& scene) {
  const HousePtr house = edited_house(scene);
  return house ? code_of(*house) : QString();
}

QString edited_code_structure(const CanvasScene& scene) {
  const HousePtr house = edited_house(scene);
  const HousePtr around = house ? get_uphouse(*house->name_line()) : nullptr;
  return around ? code_of(*around) : QString();
}
