#pragma once

#include "analysis/definitions/definition_records.h"

// Finds where a name of a file gets its value in the same file: in the functions around it, from
// the inside out, then in the classes around it, then at the level of the module. The result is a
// line; a parameter is found at the header of its function.
std::optional<int> find_local_definition(const DefinitionRecords& records, const UsedName& use);
