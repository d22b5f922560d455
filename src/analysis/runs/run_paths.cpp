#include "analysis/runs/run_paths.h"

#include "base/list_tools.h"
#include "base/python_value.h"

QString path_text(const QList<PathStep>& path) {
  QList<PythonValue> steps;
  for (const PathStep& step : path) {
    QList<PythonValue> values{step.line};
    for (const int line : step.connected_lines) values += line;
    for (const QString& name : step.names) values += name;
    steps += PythonValue::list(values);
  }
  return PythonValue::list(steps).repr();
}

AnnotatedPaths annotate_paths_with_names(const QList<QList<int>>& paths,
                                         const QHash<int, QString>& name_dict1,
                                         const QHash<int, QList<int>>& Alist_dict) {
  const QList<QList<int>> distinct_paths = unique_in_order(paths);
  QHash<int, int> passages;
  for (const QList<int>& path : distinct_paths) {
    for (const int line : path) ++passages[line];
  }
  AnnotatedPaths result;
  for (const QList<int>& path : distinct_paths) {
    QList<PathStep> row;
    QStringList path_names;
    for (const int line : path) {
      row += {line, Alist_dict.value(line), {}};
      const auto name = name_dict1.constFind(line);
      if (name == name_dict1.cend()) continue;
      path_names += *name;
      result.names_by_line[line] = *name;
      if (!name->isEmpty())
        row.last().names = QStringList(Alist_dict.contains(line) ? passages[line] : 1, *name);
    }
    result.rows += row;
    result.names_per_path += path_names;
  }
  return result;
}

ConnectLists build_connect_lists(const CodeIndexHolder& analyzer, const QList<QList<int>>& paths) {
  QHash<int, QList<int>> connected_lines;
  for (const QList<int>& connect_list : analyzer.from_start_to_connect_list) {
    if (!connect_list.isEmpty())
      connected_lines.insert(connect_list.first(), connect_list.sliced(1));
  }
  const auto& names = analyzer.defined_func_and_class_name_lineno;
  const AnnotatedPaths annotated =
      annotate_paths_with_names(paths, {names.begin(), names.end()}, connected_lines);
  ConnectLists result{{}, {}, annotated.rows, annotated.names_by_line};
  for (const QList<PathStep>& row : annotated.rows) {
    for (const PathStep& step : row) {
      result.lines += step.line;
      result.lines += step.connected_lines;
      result.names += step.names;
    }
  }
  result.lines = unique_in_order(result.lines);
  result.names = unique_in_order(result.names);
  return result;
}
