#pragma once

#include "canvas/document/python_lines.h"

// Lines of two texts that belong together: they are equal, or begin the same function or class.
struct LinePair {
  int old_place;
  int new_place;
};

// From the top down.
QList<LinePair> line_pairs(const QList<PythonLine>& old_lines, const QList<PythonLine>& new_lines);
