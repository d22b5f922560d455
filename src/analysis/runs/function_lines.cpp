#include "analysis/runs/function_lines.h"

#include <algorithm>

#include "base/list_tools.h"

std::optional<std::pair<int, int>> find_enclosing_function_range(
    int lineno, const QList<QList<std::pair<int, int>>>& all_functions,
    const QList<int>& all_functions_first_lineno) {
  if (!all_functions_first_lineno.isEmpty()) {
    const auto next = std::lower_bound(all_functions_first_lineno.begin(),
                                       all_functions_first_lineno.end(), lineno);
    const qsizetype group = next - all_functions_first_lineno.begin() - 1;
    return find_enclosing_function_range(lineno, {all_functions.value(group)});
  }
  for (const auto& group : all_functions) {
    const auto found = std::find_if(group.rbegin(), group.rend(), [lineno](const auto& range) {
      return range.first < lineno && lineno <= range.second;
    });
    if (found != group.rend()) return *found;
  }
  return std::nullopt;
}

Result<QList<int>> collect_function_start_lines(const CodeIndexHolder& analyzer,
                                                const QStringList& start_functions, int limit) {
  QList<int> result;
  for (const QString& name : start_functions) {
    const QList<int> linenos =
        find_definition_lines(name, analyzer.defined_func_and_class_name_lineno);
    if (limit == -1 || linenos.size() < limit) {
      result += linenos;
    } else if (const Result<QList<int>> kept = keep_long_functions(linenos, analyzer)) {
      result += *kept;
    } else {
      return kept;
    }
  }
  return unique_in_order(result);
}

QList<int> find_definition_lines(const QString& name,
                                 const QList<std::pair<int, QString>>& def_dict) {
  QList<int> linenos;
  for (const auto& [lineno, defined_name] : def_dict) {
    if (defined_name == name) linenos += lineno;
  }
  return linenos;
}

Result<QList<int>> keep_long_functions(const QList<int>& linenos, const CodeIndexHolder& analyzer) {
  QList<int> kept;
  for (const int lineno : linenos) {
    const auto end = analyzer.defined_func_start_end_dict.constFind(lineno);
    if (end == analyzer.defined_func_start_end_dict.cend()) {
      return Error{ui_text("It is not known where the function in line %1 ends.",
                           "不知道第 %1 行的函数在哪里结束。")
                       .arg(QString::number(lineno))};
    }
    if (*end - lineno > 10) kept += lineno;
  }
  return kept;
}
