#include "analysis/definitions/local_definition_finder.h"

std::optional<int> find_local_definition(const DefinitionRecords& records, const UsedName& use) {
  for (const BlockRecord& function : records.locate_function(use.lineno)) {
    if (const std::optional<int> line = latest_line(records.check_assign_in_func(function, use) +
                                                    records.check_for_in_func(function, use)))
      return line;
    if (check_func_arg(function, use)) return function.first_line;
  }
  for (const BlockRecord& around : records.locate_class(use.lineno))
    if (const std::optional<int> line = latest_line(records.check_assign_in_func(around, use)))
      return line;
  if (const std::optional<int> line = latest_line(records.check_global_assign(use))) return line;
  return latest_line(records.check_global_for(use));
}
