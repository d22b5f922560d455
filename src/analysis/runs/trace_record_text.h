#pragma once

#include "analysis/runs/run_records.h"
#include "base/ui_text.h"

// What the last run has told, for the user to read. `trace_key` names its paths.
QString trace_record_text(const RunRecords& records, const TraceTargets& targets,
                          const QString& trace_key, Language language);

// The values that the user wanted to see, one in a line.
QString collect_trace_value_info(const RunRecords& records, const TraceTargets& targets,
                                 Language language);
