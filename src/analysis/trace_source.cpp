#include "analysis/trace_source.h"

#include <algorithm>
#include <limits>

#include "analysis/variable_usage.h"
#include "base/list_tools.h"

QList<BlockRecord> TraceSource::find_functions(const QString& name_or_line) {
  if (name_or_line.isEmpty())
    return {{.name = {}, .first_line = 1, .last_line = std::numeric_limits<int>::max()}};
  QList<BlockRecord> functions = records().function_list;
  functions.removeIf([&](const BlockRecord& function) {
    return function.name != name_or_line && QString::number(function.first_line) != name_or_line;
  });
  return functions;
}

QString TraceSource::function_name(int line) {
  const QList<BlockRecord> functions = records().locate_function(line);
  return functions.isEmpty() ? "?" : functions.first().name;
}

QList<int> TraceSource::lines_of_changes(const QString& name) {
  QList<int> lines;
  for (const ScopeRecord& record : records().scope_list)
    if (record.name == name && record.line > 0) lines += record.line;
  for (const ImportRecord& record : records().import_list)
    if (record.asname.value_or(record.name.section('.', 0, 0)) == name) lines += record.line;
  // A function that begins has its parameters, be they written on other lines.
  for (const BlockRecord& function : records().function_list)
    if (function.parameters.contains(name)) lines += function.first_line;
  const Result<QList<int>> changes = find_variable_changes(code_lines_of(source_->text), {name});
  if (changes)
    lines += *changes;
  else
    note_failure(changes.error());
  std::ranges::sort(lines);
  return unique_in_order(lines);
}

bool TraceSource::has_class_attribute(const QString& name) {
  const QString class_name = name.section('.', 0, 0), attribute = name.section('.', 1);
  return std::ranges::any_of(records().scope_list, [&](const ScopeRecord& record) {
    if (record.name.section('.', -1) != attribute) return false;
    const QList<BlockRecord> classes = records().locate_class(record.line);
    return !classes.isEmpty() && classes.first().name == class_name;
  });
}

const DefinitionRecords& TraceSource::records() {
  if (!source_) {
    const Result<SourceDefinitionsPtr> source = definitions_in_file(path_);
    if (!source) note_failure(source.error());
    source_ = source.value_or(std::make_shared<const SourceDefinitions>());
  }
  return source_->records;
}

void TraceSource::note_failure(const UiText& error) { append_unique_value(error, failures_); }
