#pragma once

#include "analysis/python/python_syntax.h"

// A name that an assignment or a loop binds.
struct DefinedName {
  enum class Kind { Var, Attr };

  QString name;
  Kind kind = Kind::Var;
  // The names in front of an attribute, up to a call or subscript: "self" for self.x; "self", "a"
  // for self.a.x. Each further one turns the list round: "a", "self", "b" for self.a.b.x.
  QStringList owners;

  bool operator==(const DefinedName&) const = default;
};

// In the order of the source, also from within tuples and lists. Items such as a[0] have no name.
QList<DefinedName> get_names_from_targets(const QList<SyntaxNode>& targets);

// The parameters of a function that take a position or a name, with self.
QStringList get_parameter_names(const SyntaxNode& function);

// The names of an expression such as self.a.b, in the order of DefinedName::owners.
QStringList get_name_attribute_value_id(const SyntaxNode& value);
