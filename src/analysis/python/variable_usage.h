#pragma once

#include <QMap>
#include <variant>

#include "analysis/python/defined_names.h"
#include "analysis/python/source_parse_retry.h"

// What the lines of a Python file do with names.

struct LineImport {
  QString name;  // "*" for all that the module has
  std::optional<QString> alias;
  // Empty for "import a". Without the dots of a relative import, so "from . import a" has none.
  std::optional<QString> module;
};

struct LineFunction {
  QString name;
  int end_lineno = 0;
  QStringList parameters;  // only those that take a position or a name
};

struct LineClass {
  QString name;
  int end_lineno = 0;
};

struct LineDefinition {
  QList<DefinedName> names;  // none for a[0] = 1
};

struct LineCall {
  QString name;
  bool is_attribute = false;  // a.name()

  bool operator==(const LineCall&) const = default;
};

using UsageRecord = std::variant<LineImport, LineFunction, LineClass, LineDefinition, LineCall>;

// Calls of common functions such as len() are left out.
struct VariableUsageAnalyzer {
  explicit VariableUsageAnalyzer(const PartlyParsedLines& code);

  // By the line on which a statement or call begins, in the order of the source. value() takes any
  // line number.
  QMap<int, QList<UsageRecord>> list_of_info_lists;
  QList<int> class_lines;
  QStringList class_names;  // as many as lines
  QList<int> def_lines;
  QStringList def_names;
  qsizetype end_lineno_of_parsed_ast = -1;  // stays when nothing could be parsed
  QList<qsizetype> error_lines_no;          // which lines were left out, from 0
};

// Both take the lines as read_code_lines() gives them, also while somebody is still typing there,
// and wait for Python.
Result<VariableUsageAnalyzer> analyze_file_variables(const QStringList& code_lines);
// The line of each statement or call that changes one of the variables, once for every change.
Result<QList<int>> find_variable_changes(const QStringList& code_lines,
                                         const QStringList& variable_names);
QList<int> find_variable_changes(const SyntaxNode& module, const QStringList& variable_names);
