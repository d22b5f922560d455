#pragma once

#include "analysis/run_records.h"

// How long a file can be for the agent to look at it as a whole, in characters. Of a longer one it
// follows the paths.
constexpr qsizetype most_characters_at_once = 100'000;
bool is_read_at_once(const DebugAgentState& agent);

// All that the last run has told, as a request to the agent. Errors in its expressions are told
// once.
JsonObject run_information(const DebugRecords& records, Language language);
