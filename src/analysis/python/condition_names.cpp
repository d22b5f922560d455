#include "analysis/python/condition_names.h"

#include <set>

#include "base/printing.h"

namespace {

using enum SyntaxNode::Kind;
using Field = SyntaxNode::Field;

}  // namespace

QStringList extract_condition_variables(const SyntaxNode& condition) {
  QStringList variables;
  QList<SyntaxNode> operands;
  switch (condition.kind()) {
    case BoolOp:
      for (const SyntaxNode& value : condition.children(Field::values))
        variables += extract_condition_variables(value);
      break;
    case Compare:
      operands = condition.children(Field::left) + condition.children(Field::comparators);
      break;
    case Attribute:
    case Call:
    case Name:
      operands = {condition};
      break;
    default:
      break;
  }
  for (const SyntaxNode& operand : operands) {
    if (!is_variable_operand(operand)) continue;
    const Result<QString> text = unparse(operand);
    if (!text) {
      emit_message("except Exception as e extract_variables:", text.error().english);
      break;
    }
    variables += *text;
  }
  return variables;
}

bool is_variable_operand(const SyntaxNode& node) {
  using enum SyntaxNode::ValueType;
  switch (node.kind()) {
    case List:
    case Tuple:
    case Dict:
      return false;
    case Constant: {
      const SyntaxNode::ValueType type = node.value_type();
      return type == None || type == Bool || type == Ellipsis;
    }
    default:
      return true;
  }
}

QStringList names_used_in_node(const SyntaxNode& node) {
  std::set<QString> names;
  for (const SyntaxNode& part : node.walk()) {
    if (part.kind() == Attribute) {
      names.insert(*part.text(Field::attr));
    } else if (part.kind() == Name) {
      const std::optional<SyntaxNode> parent = part.parent();
      if (!parent || parent->kind() != Attribute) names.insert(*part.text(Field::id));
    }
  }
  return {names.begin(), names.end()};
}
