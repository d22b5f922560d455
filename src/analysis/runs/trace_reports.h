#pragma once

#include "analysis/runs/run_records.h"

// Takes in one line of what the launcher reports. One that does not fit its form is skipped.
void take_trace_report(const QString& report, RunRecords& records, TraceTargets& targets);
