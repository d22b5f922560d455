#pragma once

#include "base/ordered_json.h"

// What the agent asks to watch, in plain form. Its lists, objects and texts come in any nesting.

// A number, or the decimal text of one.
std::optional<int> line_number(const Json& value);
QList<int> line_numbers(const Json& values);

// The lines of each path, at least two; a repeated path is left out.
QList<QList<int>> plain_paths(const Json& trace_shortest_path);

// First lines as numbers and names as texts.
JsonArray traced_functions(const Json& functions);

// The texts that follow each number, be it a member's key.
QList<std::pair<int, QStringList>> texts_by_line(const Json& lines);
