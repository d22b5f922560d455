#include "canvas/document/py_output.h"

#include "canvas/document/canvas_tree.h"

void item_line_output_to_py_for_update_py_only(const CodeLine& line, QString& text) {
  text += line.source() + '\n';
}

void house_output_to_py_for_update_py_only(const House& house, QString& text) {
  for (const LinePtr& line : lines_in_file_order(house))
    item_line_output_to_py_for_update_py_only(*line, text);
}
