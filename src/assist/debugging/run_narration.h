#pragma once

#include "analysis/runs/run_records.h"

// What a run has done on the paths that the agent wanted to see: where it turned away from them and
// why. The agent reads it. The paths are told once and then gone.
QString print_trace_info_of_paths_text(const TraceTargets& targets, RunRecords& records);
