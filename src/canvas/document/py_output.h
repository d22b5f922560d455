#pragma once

#include "canvas/document/canvas_boxes.h"

// Lines as text with their numbers, for those who want a part of a file.
struct PyOutput {
  QString update_py_content;
  QList<int> update_py_linenos;
};
void item_line_output_to_py_for_update_py_only(const CodeLine& line, PyOutput& output);
// In the order of the file, without the header.
void house_output_to_py_for_update_py_only(const House& house, PyOutput& output);
