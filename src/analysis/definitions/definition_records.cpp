#include "analysis/definitions/definition_records.h"

#include <algorithm>

#include "analysis/python/name_visitors.h"

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

BlockRecord block_record(const SyntaxNode& node) {
  BlockRecord record{*node.text(Field::name), node.lineno(), node.end_lineno(), node.col_offset()};
  if (node.kind() != ClassDef) record.parameters = get_parameter_names(node);
  for (const SyntaxNode& base : node.children(Field::bases))
    if (const QString name = get_full_attribute_name(base); !name.isEmpty()) record.bases += name;
  return record;
}

QList<BlockRecord> blocks_around(const QList<BlockRecord>& blocks, int lineno) {
  QList<BlockRecord> around;
  std::ranges::copy_if(blocks, std::back_inserter(around),
                       [lineno](const BlockRecord& block) { return block.contains(lineno); });
  std::ranges::stable_sort(around, std::ranges::greater(), &BlockRecord::column);
  return around;
}

bool is_inside(const QList<BlockRecord>& blocks, int line) {
  return std::ranges::any_of(blocks,
                             [line](const BlockRecord& block) { return block.contains(line); });
}

template <typename Test>
QList<BindingRecord> select(const QList<BindingRecord>& records, Test test) {
  QList<BindingRecord> selected;
  std::ranges::copy_if(records, std::back_inserter(selected), test);
  return selected;
}

bool binds(const BindingRecord& record, const UsedName& use) {
  return has_name(record, use.name) && has_owners(record, use.target_type, use.attr_parent_list);
}

// In the order of DefinedName::owners.
QStringList in_written_order(const QStringList& owners) {
  QStringList turned;
  for (const QString& owner : owners) {
    std::reverse(turned.begin(), turned.end());
    turned += owner;
  }
  return turned;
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
                        node.col_offset(), get_all_right_values(*node.child(Field::value))};
        break;
      case For:
      case AsyncFor:
        for_list += {get_names_from_targets(node.children(Field::target)),
                     node.lineno(),
                     node.col_offset(),
                     {}};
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

std::optional<int> DefinitionRecords::find_in_scope(const UsedName& use) const {
  const auto defines_it = [&use](const ScopeRecord& record) {
    return record.name == use.name && record.line == use.lineno;
  };
  if (!use.is_read && std::ranges::any_of(scope_list, defines_it)) return use.lineno;
  QList<BlockRecord> blocks = locate_function(use.lineno);
  // The names of a class are known to its own lines alone.
  const QList<BlockRecord> classes = locate_class(use.lineno);
  if (!classes.isEmpty() &&
      (blocks.isEmpty() || blocks.first().first_line < classes.first().first_line))
    blocks.prepend(classes.first());
  blocks += BlockRecord();  // the module
  for (const BlockRecord& block : blocks) {
    // What is around a function has its last value when the function runs.
    const bool is_around = block != blocks.first();
    std::optional<int> line;
    for (const ScopeRecord& record : scope_list) {
      if (record.name != use.name || record.block_line != block.first_line) continue;
      if (record.line == 0) break;  // these come before what the block does to the name
      if (!line || is_around || record.line < use.lineno) line = record.line;
    }
    if (line) return line;
  }
  return std::nullopt;
}

QList<BlockRecord> DefinitionRecords::locate_function(int lineno) const {
  return blocks_around(function_list, lineno);
}

QList<BlockRecord> DefinitionRecords::locate_class(int lineno) const {
  return blocks_around(class_list, lineno);
}

QList<BindingRecord> DefinitionRecords::check_assign_in_func(const BlockRecord& func_info,
                                                             const UsedName& use) const {
  return select(assign_list, [&](const BindingRecord& record) {
    return (func_info.contains(record.line) || record.line == use.lineno) &&
           record.line <= use.lineno && binds(record, use);
  });
}

QList<BindingRecord> DefinitionRecords::check_for_in_func(const BlockRecord& func_info,
                                                          const UsedName& use) const {
  if (use.target_type == DefinedName::Kind::Attr) return {};
  return select(for_list, [&](const BindingRecord& record) {
    return func_info.contains(record.line) && record.line < use.lineno &&
           record.column < use.col_offset && has_name(record, use.name);
  });
}

QList<BindingRecord> DefinitionRecords::check_global_assign(const UsedName& use) const {
  return select(assign_list, [&](const BindingRecord& record) {
    return binds(record, use) && !is_inside(function_list, record.line) &&
           !is_inside(class_list, record.line);
  });
}

QList<BindingRecord> DefinitionRecords::check_global_for(const UsedName& use) const {
  if (use.target_type == DefinedName::Kind::Attr) return {};
  return select(for_list, [&](const BindingRecord& record) {
    return record.line < use.lineno && record.column < use.col_offset &&
           has_name(record, use.name) && !is_inside(function_list, record.line);
  });
}

bool check_func_arg(const BlockRecord& func_info, const UsedName& use) {
  return use.target_type == DefinedName::Kind::Var && func_info.parameters.contains(use.name);
}

bool has_name(const BindingRecord& record, const QString& name) {
  return std::ranges::find(record.targets, name, &DefinedName::name) != record.targets.end();
}

bool has_owners(const BindingRecord& record, DefinedName::Kind kind, const QStringList& owners) {
  const QStringList written = in_written_order(owners);
  return std::ranges::any_of(record.targets, [&](const DefinedName& target) {
    return target.kind == kind && (target.owners == owners || target.owners == written);
  });
}

std::optional<int> latest_line(const QList<BindingRecord>& records) {
  if (records.isEmpty()) return std::nullopt;
  return std::ranges::max(records, {}, &BindingRecord::line).line;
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
