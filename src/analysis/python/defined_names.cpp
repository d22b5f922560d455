#include "analysis/python/defined_names.h"

#include <algorithm>

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

QList<DefinedName> get_names_from_targets(const QList<SyntaxNode>& targets) {
  QList<DefinedName> names;
  for (const SyntaxNode& target : targets) {
    switch (target.kind()) {
      case Tuple:
      case List:
        names += get_names_from_targets(target.children(Field::elts));
        break;
      case Starred:
        // Nobody looks for a starred attribute or item.
        if (target.child(Field::value)->kind() == Name)
          names += get_names_from_targets(target.children(Field::value));
        break;
      case Attribute:
        names += {*target.text(Field::attr), DefinedName::Kind::Attr,
                  get_name_attribute_value_id(*target.child(Field::value))};
        break;
      case Name:
        names += {*target.text(Field::id), DefinedName::Kind::Var, {}};
        break;
      default:
        break;
    }
  }
  return names;
}

QStringList get_parameter_names(const SyntaxNode& function) {
  QStringList names;
  for (const SyntaxNode& parameter : function.child(Field::args)->children(Field::args))
    names += *parameter.text(Field::arg);
  return names;
}

QStringList get_name_attribute_value_id(const SyntaxNode& value) {
  if (value.kind() == Attribute) {
    QStringList names = get_name_attribute_value_id(*value.child(Field::value));
    std::reverse(names.begin(), names.end());
    return names << *value.text(Field::attr);
  }
  if (value.kind() == Name) return {*value.text(Field::id)};
  return {};  // nobody can tell the name of what a call or subscript gives
}
