#pragma once

#include <QStringList>
#include <limits>

#include "analysis/python/python_lexer.h"

constexpr int no_indent = std::numeric_limits<int>::max();

// A line of Python and what its place in the text makes of it.
struct PythonLine {
  QString text;
  LexerState start;
  LineShape shape;

  int place = 0;             // from 0
  bool counts = false;       // as most blank lines don't
  bool is_header = false;    // of a function or class
  QString meaning;           // the text without the white space that means nothing
  QString name;              // of a header, such as "def a"; the meaning of other lines
  int indent = no_indent;    // of statements and comments, and of the blank lines above them
  int function_indent = -1;  // of the function or class around it, if there is one

  bool begins_statement() const { return shape.has_code && !start.is_open(); }
  // Python minds it even when it is blank.
  bool belongs_to_line_above() const { return start.quote || start.backslash; }
};

// They are indented with tabs if the file is.
QList<PythonLine> python_lines(const QStringList& texts, const QList<PythonLine>& file = {});
// In the place of the new line, such as within a string.
bool means_the_same(const PythonLine& old_line, const PythonLine& new_line);
