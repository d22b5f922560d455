#include "analysis/runs/code_index.h"

#include "analysis/runs/trace_targets.h"

CodeIndexHolder code_index(const JsonObject& answer) {
  CodeIndexHolder index;
  for (const auto& [line, name] : answer["defined_func_and_class_name_lineno"].to_object())
    if (const std::optional<int> number = line_number(line))
      index.defined_func_and_class_name_lineno.emplaceBack(*number, name.to_string());
  for (const Json& group : answer["all_functions"]) {
    QList<std::pair<int, int>> functions;
    for (const Json& function : group) {
      const std::optional<int> first = line_number(function[0]);
      const std::optional<int> last = line_number(function[1]);
      if (first && last) functions.emplaceBack(*first, *last);
    }
    index.all_functions += functions;
  }
  for (const auto& [line, end] : answer["defined_func_start_end_dict"].to_object())
    if (line_number(line) && line_number(end))
      index.defined_func_start_end_dict[*line_number(line)] = *line_number(end);
  for (const Json& connected : answer["from_start_to_connect_list"])
    index.from_start_to_connect_list += line_numbers(connected);
  return index;
}
