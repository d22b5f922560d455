#pragma once

#include "analysis/python/defined_names.h"

// What the source of one file defines, and what is known of a name from this file alone. Lines
// count from 1.

struct BlockRecord {  // a function or class
  QString name;
  int first_line = 0;  // the header, without its decorators
  int last_line = 0;
  int body_line = 0;
  QStringList parameters = {};  // of a function, see get_parameter_names()
  QStringList bases = {};       // of a class

  bool contains(int line) const { return first_line <= line && line <= last_line; }
  bool operator==(const BlockRecord&) const = default;
};

struct AssignmentRecord {
  QList<DefinedName> targets;
  int line = 0;
  QStringList values;  // see get_all_right_values()
};

// A name that becomes known in any way but by an import, and for how far.
struct ScopeRecord {
  QString name;        // self.count of an attribute
  int line = 0;        // 0 where `global` or `nonlocal` takes it from outside
  int block_line = 0;  // the header of the function or class, 0 in the module
};

struct ImportRecord {
  QString name;  // "*" for all that the module has
  std::optional<QString> asname;
  QString module;  // empty for "import name" and "from . import name"
  int line = 0;
  int level = 0;  // the dots in front of the module

  // By which the file knows it: "os" after "import os.path".
  QString bound_name() const { return asname.value_or(name.section('.', 0, 0)); }
};

class DefinitionRecords {
 public:
  DefinitionRecords() = default;
  explicit DefinitionRecords(const SyntaxNode& module);

  // In the order of the source, what is around a block before the block.
  QList<BlockRecord> function_list;
  QList<BlockRecord> class_list;
  QList<AssignmentRecord> assign_list;
  QList<ImportRecord> import_list;  // the last one first
  QList<ScopeRecord> scope_list;

  // What is around a line, from the inside out. The header counts to a function, for its
  // parameters, but not to a class.
  QList<BlockRecord> locate_function(int lineno) const;
  QList<BlockRecord> locate_class(int lineno) const;

  // Where a name such as total or self.total becomes known to a line by Python's rules of scope, be
  // it further below. When the line reads it, what the line itself defines is something else.
  std::optional<int> find_in_scope(const QString& name, int lineno, bool is_read) const;

 private:
  void add_imports(const SyntaxNode& node);
  void add_to_scope(const std::optional<QString>& name, const SyntaxNode& node,
                    std::optional<SyntaxNode> inside);
};

// The functions and classes that a value calls, with an empty text for what is no call of a plain
// name. A tuple gives its members.
QStringList get_all_right_values(const SyntaxNode& value);
