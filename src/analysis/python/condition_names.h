#pragma once

#include "analysis/python/python_syntax.h"

// What a condition depends on: the source of each operand of its comparisons that is no literal,
// and of each name, attribute or call that stands alone between `and` and `or`. Waits for Python;
// what goes wrong is printed and ends the list.
QStringList extract_condition_variables(const SyntaxNode& condition);
bool is_variable_operand(const SyntaxNode& node);

// All names and attributes that a node uses, sorted. Of self.data only "data" counts.
QStringList names_used_in_node(const SyntaxNode& node);
