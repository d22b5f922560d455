#pragma once

#include "analysis/runs/run_records.h"
#include "base/result.h"

// The trace parameters that the user has accepted, the newest first: a file with a JSON list in
// each line, which has the four texts of each row. All of this can run on any thread.

// What can't be read is left out.
QList<QList<TraceRow>> read_trace_history(const QString& path);
Result<> add_to_trace_history(const QString& path, const QList<TraceRow>& rows);
