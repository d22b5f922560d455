#pragma once

#include "analysis/runs/run_records.h"

// The values that a run has told, for the agent to read: each expression of a line gets a short
// symbol, and equal values in a row stand there once.
QString simplify_trace_log(const TracedValues& trace_eval_info);
