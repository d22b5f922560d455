#include "canvas/document/py_output.h"

#include "canvas/document/canvas_tree.h"

void item_line_output_to_py_for_update_py_only(const CodeLine& line, PyOutput& output) {
  output.update_py_content += line.source() + '\n';
  output.update_py_linenos += line.codelineno_with_comment();
}

void house_output_to_py_for_update_py_only(const House& house, PyOutput& output) {
  for (const LinePtr& line : lines_in_file_order(house))
    item_line_output_to_py_for_update_py_only(*line, output);
}
