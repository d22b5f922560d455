#include "analysis/python/related_names.h"

#include <QRegularExpression>
#include <algorithm>

#include "analysis/python/name_visitors.h"

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

bool is_attribute_x(const SyntaxNode& target) {
  return target.kind() == Attribute && target.text(Field::attr) == "x" &&
         target.child(Field::value)->kind() == Name;
}

// Indentation can't just be taken away: lines of a text in triple quotes may have less of it.
QString with_header_if_indented(const QString& code) {
  static const QRegularExpression indented_code(R"(^([ \t\r]*(#.*)?\n)*+[ \t]+[^\s#])");
  return indented_code.match(code).hasMatch() ? "if 1:\n" + code : code;
}

}  // namespace

Result<QSet<QString>> find_related_vars(const QString& code) {
  const Result<SyntaxNode> module = parse_module(with_header_if_indented(code));
  if (!module) return Error{module.error()};
  QSet<QString> related_vars;
  for (QList<SyntaxNode> open = {*module}; !open.isEmpty();) {
    const SyntaxNode node = open.takeLast();
    if (node.kind() == Assign &&
        std::ranges::none_of(node.children(Field::targets), is_attribute_x))
      continue;
    if (node.kind() == Name && node.ctx() == Load) related_vars += *node.text(Field::id);
    open += node.children();
  }
  return related_vars;
}
