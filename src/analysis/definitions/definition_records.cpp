#include "analysis/definitions/definition_records.h"

#include <algorithm>
#include <ranges>

#include "analysis/python/name_visitors.h"

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

CodePlace start_of(const SyntaxNode& node) { return {node.lineno(), node.col_offset()}; }
CodePlace end_of(const SyntaxNode& node) { return {node.end_lineno(), node.end_col_offset()}; }

BlockRecord block_record(const SyntaxNode& node) {
  BlockRecord record{*node.text(Field::name), node.lineno(), node.end_lineno(), node.col_offset()};
  if (node.kind() != ClassDef) record.parameters = get_parameter_names(node);
  for (const SyntaxNode& base : node.children(Field::bases))
    if (const QString name = get_full_attribute_name(base); !name.isEmpty()) record.bases += name;
  return record;
}

bool is_comprehension(SyntaxNode::Kind kind) {
  return kind == ListComp || kind == SetComp || kind == DictComp || kind == GeneratorExp;
}
bool is_function(SyntaxNode::Kind kind) {
  return kind == FunctionDef || kind == AsyncFunctionDef || kind == Lambda;
}

// None for the module.
std::optional<SyntaxNode> scope_of(std::optional<SyntaxNode> node, bool has_comprehensions = true) {
  for (; node; node = node->parent()) {
    const SyntaxNode::Kind kind = node->kind();
    if (kind == ClassDef || is_function(kind) || (has_comprehensions && is_comprehension(kind)))
      break;
  }
  return node;
}

CodePlace start_of_scope(const std::optional<SyntaxNode>& scope) {
  return scope ? start_of(*scope) : CodePlace();
}

// `a` in "a = a + 1" is a new one only behind the value.
CodePlace known_from(const SyntaxNode& target) {
  std::optional<SyntaxNode> holder = target.parent();
  while (holder && (holder->kind() == Tuple || holder->kind() == List || holder->kind() == Starred))
    holder = holder->parent();
  for (const Field value : {Field::value, Field::iter, Field::context_expr})
    if (const std::optional<SyntaxNode> node = holder->child(value)) return end_of(*node);
  return start_of(target);
}

// self, a and name for self.a.name, "super" for `super()`. Empty when nobody can tell the owner.
QStringList names_in(SyntaxNode node) {
  QStringList names;
  for (; node.kind() == Attribute; node = *node.child(Field::value))
    names.prepend(*node.text(Field::attr));
  const bool is_inherited =
      node.kind() == Call && node.child(Field::func)->text(Field::id) == "super";
  if (node.kind() != Name && !is_inherited) return {};
  return QStringList{node.text(Field::id).value_or("super")} + names;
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
        add_name(node.text(Field::name), node);
        add_scope(node);
        break;
      case ClassDef:
        class_list += block_record(node);
        add_name(node.text(Field::name), node);
        add_scope(node);
        break;
      case Lambda:
      case ListComp:
      case SetComp:
      case DictComp:
      case GeneratorExp:
        add_scope(node);
        break;
      case Name:
        if (node.ctx() == Store) add_name(node.text(Field::id), node);
        break;
      case Attribute:
        if (node.ctx() != Store) break;
        if (const QStringList names = names_in(node); !names.isEmpty())
          add_name(names.join('.'), node);
        break;
      case Global:
      case Nonlocal:
        if (const std::optional<SyntaxNode> scope = scope_of(node))
          for (const QString& name : node.texts(Field::names))
            outer_names_ += {start_of(*scope), name, node.kind() == Global};
        break;
      case arg:
        add_name(node.text(Field::arg), node);
        break;
      case ExceptHandler:
      case MatchAs:
      case MatchStar:
        add_name(node.text(Field::name), node);
        break;
      case MatchMapping:
        add_name(node.text(Field::rest), node);
        break;
      case keyword:
        if (const std::optional<SyntaxNode> function = node.parent()->child(Field::func);
            node.text(Field::arg))
          argument_list += {*node.text(Field::arg), start_of(node),
                            function ? names_in(*function) : QStringList()};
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
  for (const SyntaxNode& alias : node.children(Field::names)) {
    ImportRecord import{*alias.text(Field::name), alias.text(Field::asname),
                        node.text(Field::module).value_or(QString()),
                        std::max(node.lineno(), alias.lineno()),  // none before Python 3.10
                        node.text(Field::level).value_or("0").toInt()};
    import.scope = start_of_scope(owner_of(import.bound_name(), scope_of(node)));
    import_list.prepend(import);
  }
}

void DefinitionRecords::add_scope(const SyntaxNode& node) {
  using enum ScopePart::Kind;
  const CodePlace scope = start_of(node);
  if (is_comprehension(node.kind())) {
    const SyntaxNode first = *node.children(Field::generators).first().child(Field::iter);
    scope_parts_ += {Expression, scope, scope, end_of(node)};
    scope_parts_ += {Outside, scope, start_of(first), end_of(first)};
    return;
  }
  const SyntaxNode body = *node.child(Field::body);
  if (node.kind() == Lambda) {
    scope_parts_ += {Expression, scope, start_of(body), end_of(node)};
    return;
  }
  const int line = body.child(Field::decorator_list).value_or(body).lineno();
  scope_parts_ += {node.kind() == ClassDef ? Class : Function,
                   scope,
                   line > node.lineno() ? CodePlace(line, 0) : start_of(body),
                   {node.end_lineno() + 1, 0}};
}

void DefinitionRecords::add_name(const std::optional<QString>& name, const SyntaxNode& node) {
  if (!name) return;
  const bool is_block = node.kind() == ClassDef || is_function(node.kind());
  const bool is_assigned = node.kind() == Name || node.kind() == Attribute;
  const std::optional<SyntaxNode> scope =
      scope_of(is_block ? node.parent() : node, node.parent()->kind() != NamedExpr);
  const std::optional<SyntaxNode> owner = owner_of(*name, scope);
  ScopeRecord record{.name = *name,
                     .line = node.lineno(),
                     .start = start_of(node),
                     .known_from = is_assigned ? known_from(node) : start_of(node),
                     .scope = start_of_scope(owner),
                     .is_parameter = node.kind() == arg,
                     .is_change = node.parent()->kind() == AugAssign,
                     .is_set_inside = owner != scope};
  if (node.kind() == Attribute)
    record.start = {node.end_lineno(), node.end_col_offset() - int(node.text(Field::attr)->size())};
  scope_list += record;
}

// The scope to which a name belongs that is set in this one.
std::optional<SyntaxNode> DefinitionRecords::owner_of(const QString& name,
                                                      std::optional<SyntaxNode> scope) const {
  const auto outer = std::ranges::find_if(outer_names_, [&](const OuterName& each) {
    return each.scope == start_of_scope(scope) && each.name == name;
  });
  if (outer == outer_names_.end()) return scope;
  do scope = scope_of(scope->parent(), false);
  while (scope && (outer->is_global || scope->kind() == ClassDef));
  return scope;
}

QList<ScopePart> DefinitionRecords::scopes_around(CodePlace place) const {
  QList<ScopePart> around{{ScopePart::Kind::Function, {}, {}, {}}};  // the module
  for (const ScopePart& part : scope_parts_) {
    if (place < part.start || place >= part.end) continue;
    if (part.kind != ScopePart::Kind::Outside)
      around += part;
    else if (around.last().scope == part.scope)  // in f-strings Python may give wrong columns
      around.removeLast();
  }
  std::ranges::reverse(around);
  return around;
}

bool DefinitionRecords::has_name_at(CodePlace place) const {
  const auto is_there = [place](const auto& record) { return record.start == place; };
  return std::ranges::any_of(scope_list, is_there) || std::ranges::any_of(argument_list, is_there);
}

std::optional<int> DefinitionRecords::find_in_scope(const QString& name, CodePlace place) const {
  for (const ScopeRecord& record : scope_list)
    if (record.start == place && record.name == name && !record.is_change) return record.line;

  const QString first_name = name.section('.', 0, 0);
  const QList<ScopePart> scopes = scopes_around(place);
  bool runs_later = false;  // when what is around has its last value
  bool is_global = false;
  for (const ScopePart& scope : scopes) {
    const bool is_class = scope.kind == ScopePart::Kind::Class;
    // The names of a class are known to its own lines alone.
    if ((is_class && scope.scope != scopes.first().scope) || (is_global && scope.scope.first > 0))
      continue;
    const ScopeRecord* found = nullptr;
    for (const ScopeRecord& record : scope_list) {
      if (record.scope != scope.scope || record.name != name) continue;
      const bool is_known = record.known_from <= place;
      if (!is_known && (is_class || record.is_change)) continue;
      const bool is_better = found && found->is_set_inside != record.is_set_inside
                                 ? found->is_set_inside
                                 : is_known || (runs_later && !record.is_set_inside);
      if (!found || is_better) found = &record;
    }
    if (found) return found->line;
    const auto is_import = [&](const ImportRecord& import) {
      return import.scope == scope.scope && import.bound_name() == first_name;
    };
    if (std::ranges::any_of(import_list, is_import)) break;
    runs_later |= scope.kind == ScopePart::Kind::Function;
    is_global |= std::ranges::any_of(outer_names_, [&](const OuterName& outer) {
      return outer.is_global && outer.scope == scope.scope && outer.name == name;
    });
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
