#include "analysis/runs/trace_targets.h"

#include "base/list_tools.h"
#include "base/python_text.h"

std::optional<int> line_number(const Json& value) {
  const std::optional<qint64> number =
      value.type() == Json::Type::Integer ? value.to_integer() : read_integer(value.to_string());
  if (!number || *number != int(*number)) return std::nullopt;
  return int(*number);
}

QList<int> line_numbers(const Json& values) {
  QList<int> numbers;
  for (const Json& value : values)
    if (const std::optional<int> number = line_number(value)) numbers += *number;
  return numbers;
}

QList<QList<int>> plain_paths(const Json& trace_shortest_path) {
  QList<QList<int>> paths;
  QList<int> first_elements;
  bool has_paths = false;
  for (const Json& record : trace_shortest_path) {
    first_elements += line_numbers(JsonArray(1, record[0]));
    has_paths |= record[3].type() == Json::Type::Array;
    for (const Json& path : record[3])
      if (path.type() == Json::Type::Array) paths += line_numbers(path);
  }
  if (!has_paths) paths = {first_elements};
  paths.removeIf([](const QList<int>& path) { return path.size() < 2; });
  return unique_in_order(paths);
}

JsonArray traced_functions(const Json& functions) {
  JsonArray flat;
  if (const std::optional<int> line = line_number(functions))
    flat.append(*line);
  else if (!functions.to_string().isEmpty())
    flat.append(functions);
  for (const Json& part : functions) flat += traced_functions(part);
  for (const auto& [key, value] : functions.to_object())
    flat += traced_functions(key) + traced_functions(value);
  return flat;
}

QList<std::pair<int, QStringList>> texts_by_line(const Json& lines) {
  QList<std::pair<int, QStringList>> texts;
  for (const Json& part : traced_functions(lines)) {
    if (part.type() == Json::Type::Integer)
      texts.emplaceBack(int(part.to_integer()), QStringList());
    else if (!texts.isEmpty())
      texts.last().second += part.to_string();
  }
  texts.removeIf([](const auto& line) { return line.second.isEmpty(); });
  return texts;
}
