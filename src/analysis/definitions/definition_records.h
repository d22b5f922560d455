#pragma once

#include "analysis/python/defined_names.h"

// What the source of one file defines, and what is known of a name from this file alone. Lines
// count from 1.

using CodePlace = std::pair<int, int>;  // line and column, in UTF-16 units

struct BlockRecord {  // a function or class
  QString name;
  int first_line = 0;  // the header, without its decorators
  int last_line = 0;
  int column = 0;
  QStringList parameters = {};  // of a function, see get_parameter_names()
  QStringList bases = {};       // of a class

  CodePlace start() const { return {first_line, column}; }
  bool contains(int line) const { return first_line <= line && line <= last_line; }
  bool operator==(const BlockRecord&) const = default;
};

struct AssignmentRecord {
  QList<DefinedName> targets;
  int line = 0;
  QStringList values;  // see get_all_right_values()
};

// A name that becomes known in any way but by an import.
struct ScopeRecord {
  QString name;  // self.count of an attribute
  int line = 0;
  CodePlace start;       // of an attribute's own name
  CodePlace known_from;  // behind the value that it gets
  CodePlace scope;       // where the block begins to which it belongs: see ScopePart
  bool is_parameter = false;
  bool is_change = false;      // by +=, which needs a value that is there
  bool is_set_inside = false;  // by a function that says `global` or `nonlocal`
};

// A part of the source whose names belong together: the body of a function, class or lambda, or a
// comprehension. What is not in any of them belongs to the module, whose scope begins at {}.
struct ScopePart {
  enum class Kind {
    Function,
    Class,
    Expression,  // runs where it stands
    Outside,     // a part of a comprehension that knows nothing of it
  };
  Kind kind;
  CodePlace scope;  // where the function, class or expression begins
  CodePlace start;
  CodePlace end;
};

// `name=` in a call.
struct ArgumentRecord {
  QString name;
  CodePlace start;
  QStringList function;  // with its owners; empty when nobody can tell it
};

struct ImportRecord {
  QString name;  // "*" for all that the module has
  std::optional<QString> asname;
  QString module;  // empty for "import name" and "from . import name"
  int line = 0;
  int level = 0;         // the dots in front of the module
  CodePlace scope = {};  // see ScopeRecord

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
  QList<ArgumentRecord> argument_list;

  // What is around a line, from the inside out. The header counts to a function, for its
  // parameters, but not to a class.
  QList<BlockRecord> locate_function(int lineno) const;
  QList<BlockRecord> locate_class(int lineno) const;

  // From the inside out, with the module.
  QList<ScopePart> scopes_around(CodePlace place) const;
  // Whether a name is defined there, or an argument has it.
  bool has_name_at(CodePlace place) const;

  // Where a name such as total or self.total becomes known to a place by Python's rules of scope,
  // be it further below.
  std::optional<int> find_in_scope(const QString& name, CodePlace place) const;

 private:
  void add_imports(const SyntaxNode& node);
  void add_scope(const SyntaxNode& node);
  void add_name(const std::optional<QString>& name, const SyntaxNode& node);
  std::optional<SyntaxNode> owner_of(const QString& name, std::optional<SyntaxNode> scope) const;

  QList<ScopePart> scope_parts_;  // what is around a part before it
  struct OuterName {              // that a scope takes from outside
    CodePlace scope;
    QString name;
    bool is_global;
  };
  QList<OuterName> outer_names_;
};

// The functions and classes that a value calls, with an empty text for what is no call of a plain
// name. A tuple gives its members.
QStringList get_all_right_values(const SyntaxNode& value);
