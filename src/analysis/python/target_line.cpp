#include "analysis/python/target_line.h"

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

QList<LineName> extract_attributes(const SyntaxNode& expression) {
  if (expression.kind() == Name) return {{*expression.text(Field::id), LineName::Kind::Class}};
  if (expression.kind() != Attribute) return {};
  return extract_attributes(*expression.child(Field::value)) +
         QList<LineName>{{*expression.text(Field::attr), LineName::Kind::Attr}};
}

QList<LineName> names_of_assignment(const SyntaxNode& assignment) {
  QList<LineName> names;
  for (const SyntaxNode& target : assignment.children(Field::targets)) {
    if (target.kind() == Name)
      names += {*target.text(Field::id), LineName::Kind::Var};
    else if (target.kind() == Attribute)
      names += extract_attributes(target);
  }
  const SyntaxNode value = *assignment.child(Field::value);
  if (value.kind() == Name) names += {*value.text(Field::id), LineName::Kind::Var};
  return names;
}

}  // namespace

QList<LineName> names_on_target_line(const SyntaxNode& module, int target_lineno) {
  QList<LineName> names;
  for (const SyntaxNode& node : module.walk()) {
    if (node.lineno() != target_lineno) continue;
    if (node.kind() == FunctionDef) names += {*node.text(Field::name), LineName::Kind::Func};
    if (node.kind() == ClassDef) names += {*node.text(Field::name), LineName::Kind::Class};
    if (node.kind() == Assign) names += names_of_assignment(node);
  }
  return names;
}

QList<SyntaxNode> extract_targets_from_line(const SyntaxNode& module, int line_number) {
  for (const SyntaxNode& node : module.walk())
    if (node.kind() == Assign && node.lineno() == line_number) return node.children(Field::targets);
  return {};
}
