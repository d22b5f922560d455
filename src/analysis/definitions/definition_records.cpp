#include "analysis/definitions/definition_records.h"

#include <algorithm>
#include <ranges>

#include "analysis/python/name_visitors.h"

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

BlockRecord block_record(const SyntaxNode& node) {
  const SyntaxNode body = *node.child(Field::body);
  BlockRecord record{*node.text(Field::name), node.lineno(), node.end_lineno(),
                     body.child(Field::decorator_list).value_or(body).lineno()};
  if (node.kind() != ClassDef) record.parameters = get_parameter_names(node);
  for (const SyntaxNode& base : node.children(Field::bases))
    if (const QString name = get_full_attribute_name(base); !name.isEmpty()) record.bases += name;
  return record;
}

QList<BlockRecord> blocks_around(const QList<BlockRecord>& blocks, int lineno) {
  QList<BlockRecord> around;
  std::ranges::copy_if(blocks | std::views::reverse, std::back_inserter(around),
                       [lineno](const BlockRecord& block) { return block.contains(lineno); });
  return around;
}

}  // namespace

DefinitionRecords::DefinitionRecords(const SyntaxNode& module) {
  for (const SyntaxNode& node : module.walk()) {
    switch (node.kind()) {
      case Import:
      case ImportFrom:
        add_imports(node);
        break;
      case FunctionDef:
      case AsyncFunctionDef:
        function_list += block_record(node);
        add_to_scope(node.text(Field::name), node, node.parent());
        break;
      case ClassDef:
        class_list += block_record(node);
        add_to_scope(node.text(Field::name), node, node.parent());
        break;
      case Name:
        if (node.ctx() == Store) add_to_scope(node.text(Field::id), node, node);
        break;
      case Attribute:
        if (node.ctx() == Store) add_to_scope(get_full_attribute_name(node), node, node);
        break;
      case Global:
      case Nonlocal:
        for (const QString& name : node.texts(Field::names)) {
          add_to_scope(name, node, node);
          scope_list.last().line = 0;
        }
        break;
      case arg:
        add_to_scope(node.text(Field::arg), node, node);
        break;
      case ExceptHandler:
      case MatchAs:
      case MatchStar:
        add_to_scope(node.text(Field::name), node, node);
        break;
      case Assign:
        assign_list += {get_names_from_targets(node.children(Field::targets)), node.lineno(),
                        get_all_right_values(*node.child(Field::value))};
        break;
      default:
        break;
    }
  }
}

void DefinitionRecords::add_imports(const SyntaxNode& node) {
  for (const SyntaxNode& alias : node.children(Field::names))
    import_list.prepend({*alias.text(Field::name), alias.text(Field::asname),
                         node.text(Field::module).value_or(QString()),
                         std::max(node.lineno(), alias.lineno()),  // none before Python 3.10
                         node.text(Field::level).value_or("0").toInt()});
}

void DefinitionRecords::add_to_scope(const std::optional<QString>& name, const SyntaxNode& node,
                                     std::optional<SyntaxNode> inside) {
  if (!name) return;
  const auto is_block = [](SyntaxNode::Kind kind) {
    return kind == FunctionDef || kind == AsyncFunctionDef || kind == ClassDef;
  };
  while (inside && !is_block(inside->kind())) inside = inside->parent();
  scope_list += {*name, node.lineno(), inside ? inside->lineno() : 0};
}

std::optional<int> DefinitionRecords::find_in_scope(const QString& name, int lineno,
                                                    bool is_read) const {
  QList<BlockRecord> blocks = locate_function(lineno);
  // A header knows its parameters and what is around the function.
  const bool is_in_header = !blocks.isEmpty() && lineno < blocks.first().body_line;
  const int header = is_in_header ? blocks.takeFirst().first_line : -1;
  const auto defines_it = [&](const ScopeRecord& record) {
    return record.name == name && record.line == lineno &&
           (!is_read || record.block_line == header);
  };
  if (std::ranges::any_of(scope_list, defines_it)) return lineno;
  // The names of a class are known to its own lines alone.
  const QList<BlockRecord> classes = locate_class(lineno);
  const bool is_in_class =
      !classes.isEmpty() &&
      (blocks.isEmpty() || blocks.first().first_line < classes.first().first_line);
  if (is_in_class) blocks.prepend(classes.first());
  blocks += BlockRecord();  // the module
  for (const BlockRecord& block : blocks) {
    // What is around a function has its last value when the function runs.
    const bool is_around = block != blocks.first();
    std::optional<int> line;
    for (const ScopeRecord& record : scope_list) {
      if (record.name != name || record.block_line != block.first_line) continue;
      if (record.line == 0) break;  // these come before what the block does to the name
      const bool is_below = record.line > lineno;
      if (is_below && is_in_header && is_in_class && !is_around) break;  // not known there yet
      if (!line || is_around || record.line < lineno) line = record.line;
    }
    if (line) return line;
  }
  return std::nullopt;
}

QList<BlockRecord> DefinitionRecords::locate_function(int lineno) const {
  return blocks_around(function_list, lineno);
}

QList<BlockRecord> DefinitionRecords::locate_class(int lineno) const {
  QList<BlockRecord> classes = blocks_around(class_list, lineno);
  classes.removeIf([lineno](const BlockRecord& each) { return each.first_line == lineno; });
  return classes;
}

QStringList get_all_right_values(const SyntaxNode& value) {
  if (value.kind() == Tuple || value.kind() == List) {
    QStringList values;
    for (const SyntaxNode& member : value.children(Field::elts))
      values += get_all_right_values(member);
    return values;
  }
  if (value.kind() != Call) return {QString()};
  const SyntaxNode function = *value.child(Field::func);
  return {function.kind() == Name ? *function.text(Field::id) : QString()};
}
