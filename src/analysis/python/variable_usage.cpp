#include "analysis/python/variable_usage.h"

#include <algorithm>

using Field = SyntaxNode::Field;
using enum SyntaxNode::Kind;

namespace {

constexpr QStringView builtin_call_names =
    u" abs all any append ascii bin bool breakpoint bytearray bytes callable chr classmethod "
    u"compile complex delattr dict dir divmod endswith enumerate eval exec filter float "
    u"format frozenset getattr globals group hasattr hash help hex id input int isinstance "
    u"issubclass iter len list locals lstrip map match max memoryview min next object oct "
    u"open ord pow print property range repr reversed round set setattr slice sorted split "
    u"startswith staticmethod str strip sum super tuple type vars zip ";

QList<UsageRecord> import_records(const SyntaxNode& import) {
  const std::optional<QString> module =
      import.kind() == Import ? QString("") : import.text(Field::module);
  QList<UsageRecord> records;
  for (const SyntaxNode& imported : import.children(Field::names))
    records += LineImport{*imported.text(Field::name), imported.text(Field::asname), module};
  return records;
}

std::optional<LineCall> called_name(const SyntaxNode& function) {
  if (function.kind() == Name) return LineCall{*function.text(Field::id), false};
  if (function.kind() == Attribute) return LineCall{*function.text(Field::attr), true};
  return std::nullopt;
}

// Of an argument of signal.connect(), where f, a.f, partial(f, 1) and partial(a.f, 1) name one.
std::optional<LineCall> handler_name(const SyntaxNode& argument) {
  if (argument.kind() != Call) return called_name(argument);
  const std::optional<SyntaxNode> handler = argument.child(Field::args);
  if (!handler || called_name(*argument.child(Field::func)) != LineCall{"partial"})
    return std::nullopt;
  const bool is_far = handler->kind() == Attribute && handler->child(Field::value)->kind() != Name;
  return is_far ? std::nullopt : called_name(*handler);
}

QList<UsageRecord> call_records(const SyntaxNode& call) {
  const std::optional<LineCall> called = called_name(*call.child(Field::func));
  if (!called || builtin_call_names.contains(' ' + called->name + ' ')) return {};
  QList<UsageRecord> records = {*called};
  if (called != LineCall{"connect", true}) return records;
  for (const SyntaxNode& argument : call.children(Field::args))
    if (const std::optional<LineCall> handler = handler_name(argument)) records += *handler;
  return records;
}

// Without those of the nodes inside it.
QList<UsageRecord> records_of_node(const SyntaxNode& node) {
  switch (node.kind()) {
    case Import:
    case ImportFrom:
      return import_records(node);
    case FunctionDef:
      return {LineFunction{*node.text(Field::name), node.end_lineno(), get_parameter_names(node)}};
    case ClassDef:
      return {LineClass{*node.text(Field::name), node.end_lineno()}};
    case Assign:
      return {LineDefinition{get_names_from_targets(node.children(Field::targets))}};
    case For:
      return {LineDefinition{get_names_from_targets(node.children(Field::target))}};
    case AugAssign:
      if (node.child(Field::target)->kind() != Name) return {};
      return {LineDefinition{get_names_from_targets(node.children(Field::target))}};
    case Call:
      return call_records(node);
    default:
      return {};
  }
}

// Without those by the nodes inside it.
qsizetype count_changes(const SyntaxNode& node, const QStringList& variable_names) {
  const auto is_variable = [&](const SyntaxNode& place) {
    return place.kind() == Name && variable_names.contains(*place.text(Field::id));
  };
  const auto is_item = [&](const SyntaxNode& place) {
    return place.kind() == Subscript && is_variable(*place.child(Field::value));
  };
  const auto changes_by_target = [&](const SyntaxNode& target) -> qsizetype {
    if (target.kind() != Tuple) return is_variable(target) || is_item(target);
    return std::ranges::count_if(target.children(Field::elts), is_variable);
  };
  qsizetype changes = 0;
  switch (node.kind()) {
    case Assign:
      for (const SyntaxNode& target : node.children(Field::targets))
        changes += changes_by_target(target);
      return changes;
    case AugAssign:
      return is_variable(*node.child(Field::target));
    case Delete:
      return std::ranges::count_if(node.children(Field::targets), is_item);
    case Call: {
      const SyntaxNode function = *node.child(Field::func);
      return function.kind() == Attribute && is_variable(*function.child(Field::value));
    }
    default:
      return 0;
  }
}

}  // namespace

VariableUsageAnalyzer::VariableUsageAnalyzer(const PartlyParsedLines& code)
    : error_lines_no(code.error_lines_no) {
  if (!code.module) return;
  end_lineno_of_parsed_ast = code.lines.size();
  for (const SyntaxNode& node : code.module->walk()) {
    const QList<UsageRecord> records = records_of_node(node);
    if (records.isEmpty()) continue;
    // "(" can stand on a line above the called function.
    const int line = node.kind() == Call ? node.child(Field::func)->lineno() : node.lineno();
    list_of_info_lists[line] += records;
    if (const auto* function = std::get_if<LineFunction>(&records.first())) {
      def_lines += line;
      def_names += function->name;
    } else if (const auto* created = std::get_if<LineClass>(&records.first())) {
      class_lines += line;
      class_names += created->name;
    }
  }
}

Result<VariableUsageAnalyzer> analyze_file_variables(const QStringList& code_lines) {
  const Result<PartlyParsedLines> code = parse_with_blanked_lines(code_lines);
  if (!code) return Error{code.error()};
  return VariableUsageAnalyzer(*code);
}

Result<QList<int>> find_variable_changes(const QStringList& code_lines,
                                         const QStringList& variable_names) {
  const Result<PartlyParsedLines> code = parse_with_blanked_lines(code_lines);
  if (!code) return Error{code.error()};
  return code->module ? find_variable_changes(*code->module, variable_names) : QList<int>();
}

QList<int> find_variable_changes(const SyntaxNode& module, const QStringList& variable_names) {
  QList<int> changes;
  for (const SyntaxNode& node : module.walk())
    changes += QList<int>(count_changes(node, variable_names), node.lineno());
  return changes;
}
