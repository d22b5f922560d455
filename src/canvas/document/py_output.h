#pragma once

#include "canvas/document/canvas_boxes.h"

// Add a part of a file to a text.
void item_line_output_to_py_for_update_py_only(const CodeLine& line, QString& text);
// In the order of the file, without the header.
void house_output_to_py_for_update_py_only(const House& house, QString& text);
