#pragma once

#include <functional>

#include "analysis/runs/run_records.h"

// How long a file can be for the agent to look at it as a whole, in characters. Of a longer one it
// follows the paths.
constexpr qsizetype most_characters_at_once = 100'000;
bool is_read_at_once(const DebugAgentState& agent);

// The user wants to know whether something works that he thinks is right, and runs it.
bool checks_with_run(const DebugAgentState& agent);

// Whether the agent's file has taken part in it: between two questions the user may run other
// programs.
bool is_last_run_of_file(const DebugRecords& records);

// All that the last run has told, as a request to the agent. Errors in its expressions are told
// once. What is returned makes the request on any thread: the log of a run can be long.
std::function<JsonObject()> run_information(const DebugRecords& records, Language language);
