#pragma once

#include "analysis/python/python_syntax.h"

// Small questions about the names in Python code.

// The syntax tree; what Python refuses is an Error. Waits for Python, as parse_python() does.
Result<SyntaxNode> parse_module(const QString& code);

// For each assignment to a plain name and each function of that name: the lines of the functions
// and classes around it, from the outside in, then its own. A function counts as around itself.
QList<QList<int>> find_definition_stacks(const SyntaxNode& module, const QString& name);

// Every name that the code reads or binds, as often as it stands there. Attributes, parameters and
// the names of functions, classes and imports are not among them.
Result<QStringList> collect_source_names(const QString& code);

// "a.b.c" for such an expression. Of f().b and a[0].b only "b" remains.
QString get_full_attribute_name(const SyntaxNode& attr_node);
// An argument of a call as Python would write it.
inline Result<QString> get_arg_name(const SyntaxNode& arg) { return unparse(arg); }
