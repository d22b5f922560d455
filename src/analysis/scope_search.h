#pragma once

#include "analysis/cross_file_definition_finder.h"

// Finds a name by the finder's rules and, where these leave it open, by what it means to Python: a
// variable of a loop, `with` or `except`, a function further below, a module and what is in it, or
// what a class inherits.
std::optional<DefinitionPlace> search_everywhere(const QString& file_path, const UsedName& use,
                                                 bool is_called, DefinitionSearch& search);
