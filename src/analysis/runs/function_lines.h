#pragma once

#include <optional>

#include "analysis/runs/code_index.h"
#include "base/result.h"

// The first and last line of the function or class around a line, which is not its header. Only the
// last group that begins above the line is looked at when the first lines of all groups are given,
// in ascending order.
std::optional<std::pair<int, int>> find_enclosing_function_range(
    int lineno, const QList<QList<std::pair<int, int>>>& all_functions,
    const QList<int>& all_functions_first_lineno = {});

// Where functions and classes with these names begin. Of a name with `limit` definitions or more
// only the long ones count; -1 takes all.
Result<QList<int>> collect_function_start_lines(const CodeIndexHolder& analyzer,
                                                const QStringList& start_functions, int limit = 3);
QList<int> find_definition_lines(const QString& name,
                                 const QList<std::pair<int, QString>>& def_dict);
// Those that end more than ten lines further down. Fails when the end of one is not known.
Result<QList<int>> keep_long_functions(const QList<int>& linenos, const CodeIndexHolder& analyzer);
