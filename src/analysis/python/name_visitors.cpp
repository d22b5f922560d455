#include "analysis/python/name_visitors.h"

#include <algorithm>

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

qsizetype count_definitions(const SyntaxNode& node, const QString& name) {
  if (node.kind() == FunctionDef) return node.text(Field::name) == name;
  if (node.kind() != Assign) return 0;
  return std::ranges::count_if(node.children(Field::targets), [&name](const SyntaxNode& target) {
    return target.text(Field::id) == name;
  });
}

QList<int> definition_stack(const SyntaxNode& definition) {
  QList<int> lines = {definition.lineno()};
  for (std::optional<SyntaxNode> node = definition; node; node = node->parent())
    if (node->kind() == FunctionDef || node->kind() == ClassDef) lines.prepend(node->lineno());
  return lines;
}

}  // namespace

Result<SyntaxNode> parse_module(const QString& code) {
  const Result<ParsedSource> source = parse_python(code);
  if (!source) return Error{source.error()};
  if (source->module) return *source->module;
  return Error{ui_text("Python can't read the code: %1", "Python 无法读取代码：%1")
                   .arg(source->error.message)};
}

QList<QList<int>> find_definition_stacks(const SyntaxNode& module, const QString& name) {
  QList<QList<int>> stacks;
  for (const SyntaxNode& node : module.walk())
    if (const qsizetype count = count_definitions(node, name))
      stacks += QList<QList<int>>(count, definition_stack(node));
  return stacks;
}

Result<QStringList> collect_source_names(const QString& code) {
  const Result<SyntaxNode> module = parse_module(code);
  if (!module) return Error{module.error()};
  QStringList names;
  for (const SyntaxNode& node : module->walk())
    if (node.kind() == Name) names += *node.text(Field::id);
  return names;
}

QString get_full_attribute_name(const SyntaxNode& attr_node) {
  QStringList names;
  SyntaxNode node = attr_node;
  for (; node.kind() == Attribute; node = *node.child(Field::value))
    names.prepend(*node.text(Field::attr));
  if (node.kind() == Name) names.prepend(*node.text(Field::id));
  return names.join('.');
}
