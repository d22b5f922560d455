#pragma once

#include "analysis/python/defined_names.h"

// What the source of one file defines, and what is known of a name from this file alone. Lines
// count from 1.

struct BlockRecord {  // a function or class
  QString name;
  int first_line = 0;  // the header, without its decorators
  int last_line = 0;
  int column = 0;
  QStringList parameters = {};  // of a function, see get_parameter_names()
  QStringList bases = {};       // of a class

  bool contains(int line) const { return first_line <= line && line <= last_line; }
  bool operator==(const BlockRecord&) const = default;
};

struct BindingRecord {  // an assignment or a loop
  QList<DefinedName> targets;
  int line = 0;
  int column = 0;
  QStringList values;  // what an assignment calls, see get_all_right_values()

  bool operator==(const BindingRecord&) const = default;
};

// A name that becomes known in any way but by an import, and for how far.
struct ScopeRecord {
  QString name;        // self.count of an attribute
  int line = 0;        // 0 where `global` or `nonlocal` takes it from outside
  int block_line = 0;  // the header of the function or class, 0 in the module

  bool operator==(const ScopeRecord&) const = default;
};

struct ImportRecord {
  QString name;  // "*" for all that the module has
  std::optional<QString> asname;
  QString module;  // empty for "import name" and "from . import name"
  int line = 0;
  int level = 0;  // the dots in front of the module

  // By which the file knows it: "os" after "import os.path".
  QString bound_name() const { return asname.value_or(name.section('.', 0, 0)); }
  bool operator==(const ImportRecord&) const = default;
};

// A variable or an attribute that is used somewhere in the file.
struct UsedName {
  QString name;
  int lineno = 0;
  int col_offset = 0;  // the indentation of that line
  DefinedName::Kind target_type = DefinedName::Kind::Var;
  QStringList attr_parent_list;  // self and a for self.a.name
  bool is_read = false;          // what its own line defines is something else
};

class DefinitionRecords {
 public:
  DefinitionRecords() = default;
  explicit DefinitionRecords(const SyntaxNode& module);

  // In the order of the source, what is around a block before the block.
  QList<BlockRecord> function_list;
  QList<BlockRecord> class_list;
  QList<BindingRecord> assign_list;
  QList<BindingRecord> for_list;
  QList<ImportRecord> import_list;  // the last one first
  QList<ScopeRecord> scope_list;

  // What is around a line, from the inside out.
  QList<BlockRecord> locate_function(int lineno) const;
  QList<BlockRecord> locate_class(int lineno) const;

  // Where the name can have got its value. What holds for a function holds for a class, too.
  QList<BindingRecord> check_assign_in_func(const BlockRecord& func_info,
                                            const UsedName& use) const;
  QList<BindingRecord> check_for_in_func(const BlockRecord& func_info, const UsedName& use) const;
  QList<BindingRecord> check_global_assign(const UsedName& use) const;
  QList<BindingRecord> check_global_for(const UsedName& use) const;

  // Where a name, without regard to its owners, becomes known to a line by Python's rules of scope,
  // be it further below.
  std::optional<int> find_in_scope(const UsedName& use) const;

 private:
  void add_imports(const SyntaxNode& node);
  void add_to_scope(const std::optional<QString>& name, const SyntaxNode& node,
                    std::optional<SyntaxNode> inside);
};

// The parameters of a function are found at its header.
bool check_func_arg(const BlockRecord& func_info, const UsedName& use);

// Whether one of the names has these owners, the outermost first.
bool has_owners(const BindingRecord& record, DefinedName::Kind kind, const QStringList& owners);
bool has_name(const BindingRecord& record, const QString& name);

// Of the last record; none when there is none.
std::optional<int> latest_line(const QList<BindingRecord>& records);

// The functions and classes that a value calls, with an empty text for what is no call of a plain
// name. A tuple gives its members.
QStringList get_all_right_values(const SyntaxNode& value);
