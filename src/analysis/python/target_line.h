#pragma once

#include "analysis/python/python_syntax.h"

// What the statements that begin on one line do with names.

struct LineName {
  enum class Kind { Func, Class, Var, Attr };

  QString name;
  Kind kind;

  bool operator==(const LineName&) const = default;
};
// Of functions, classes and assignments: what they bind, and what an assignment copies. The first
// name of self.a counts as a class.
QList<LineName> names_on_target_line(const SyntaxNode& module, int target_lineno);

// What the first assignment on the line gives a value to.
QList<SyntaxNode> extract_targets_from_line(const SyntaxNode& module, int line_number);
