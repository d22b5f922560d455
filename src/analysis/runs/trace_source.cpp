#include "analysis/runs/trace_source.h"

#include <algorithm>
#include <limits>
#include <ranges>

#include "analysis/python/variable_usage.h"
#include "base/list_tools.h"

QList<BlockRecord> TraceSource::find_functions(const QString& name_or_line) {
  if (name_or_line.isEmpty())
    return {{.name = {}, .first_line = 1, .last_line = std::numeric_limits<int>::max()}};
  QList<BlockRecord> functions = records().function_list;
  functions.removeIf([&](const BlockRecord& function) {
    return function.name != name_or_line && QString::number(function.first_line) != name_or_line &&
           class_around(function.first_line) + '.' + function.name != name_or_line;
  });
  return functions;
}

QString TraceSource::function_name(int line) {
  for (const QList<BlockRecord>& blocks : {records().function_list, records().class_list})
    for (const BlockRecord& block : blocks | std::views::reverse)
      if (block.contains(line)) return block.name;
  return "?";
}

QString TraceSource::class_around(int line) {
  const QList<BlockRecord> classes = records().locate_class(line);
  return classes.isEmpty() ? QString() : classes.first().name;
}

QList<int> TraceSource::lines_of_changes(const QString& name, const QList<BlockRecord>& functions) {
  QList<int> lines = lines_of_changes(name);
  const bool is_global = std::ranges::any_of(lines, [this](int line) {
    return records().locate_function(line).isEmpty() && records().locate_class(line).isEmpty();
  });
  lines.removeIf([&](int line) {
    return std::ranges::none_of(functions, [line](auto& block) { return block.contains(line); });
  });
  if (lines.isEmpty() && is_global)
    for (const BlockRecord& function : functions) lines += function.first_line;
  return lines;
}

QList<int> TraceSource::lines_of_changes(const QString& name) {
  QList<int> lines;
  for (const ScopeRecord& record : records().scope_list)
    if (record.name == name) lines += record.line;
  for (const ImportRecord& record : records().import_list)
    if (record.bound_name() == name) lines += record.line;
  // A function that begins has its parameters, be they written on other lines.
  for (const BlockRecord& function : records().function_list)
    if (function.parameters.contains(name)) lines += function.first_line;
  if (module_) lines += find_variable_changes(*module_, {name});
  std::ranges::sort(lines);
  return unique_in_order(lines);
}

std::optional<QList<int>> TraceSource::find_class_attribute(const QString& name) {
  const QString class_name = name.section('.', 0, 0), attribute = name.section('.', 1);
  std::optional<QList<int>> lines;
  for (const ScopeRecord& record : records().scope_list) {
    const bool is_in_method = record.name.contains('.');  // self.total
    if (record.name.section('.', -1) != attribute || class_around(record.line) != class_name)
      continue;
    if (!is_in_method && !records().locate_function(record.line).isEmpty()) continue;
    if (!lines) lines.emplace();
    if (!is_in_method) *lines += record.line;
  }
  return lines;
}

const DefinitionRecords& TraceSource::records() {
  if (!records_) {
    const Result<PartlyParsedLines> code = parse_with_blanked_lines(read_code_lines(path_));
    if (code)
      module_ = code->module;
    else
      failures_ += code.error();
    records_ = module_ ? DefinitionRecords(*module_) : DefinitionRecords();
  }
  return *records_;
}
