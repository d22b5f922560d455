#pragma once

#include "analysis/runs/run_records.h"

// What the agent asks for in the next run.

// Paths are followed one by one, the last first, each in a run of its own; `info_query_dict` has
// those that are left. With no path left it is about functions, values and expressions. False when
// it wants to see none of them, so that no run is needed.
bool collect_ask_for_run_info(const Json& info_query_dict, const DebugRecords& records);
// The same for the paths of a long file, which are all followed at once.
void follow_paths(const Json& answer, const DebugRecords& records);
