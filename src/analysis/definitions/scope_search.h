#pragma once

#include "analysis/definitions/cross_file_definition_finder.h"

// Finds what a name means to Python, in this file or where it is imported from: variables of every
// kind, functions, classes, modules, and what an object has by its class or inherits.
std::optional<DefinitionPlace> search_everywhere(const QString& file_path, const UsedName& use,
                                                 DefinitionSearch& search);
