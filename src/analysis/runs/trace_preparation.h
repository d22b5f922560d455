#pragma once

#include "analysis/runs/code_index.h"
#include "analysis/runs/run_records.h"

// All that decides what a run watches.
struct TraceWishes {
  QString file;         // to run
  QString folder_path;  // the open project
  QString ask_ai_history_folder;
  TraceTargets targets;
  DebugAgentState agent;
  CodeIndexHolder analyzer;
  QList<TraceRow> rows;
  QMap<QString, QList<int>> trace_stops;  // lines by file
};

struct PreparedTrace {
  JsonObject settings;  // for the launcher, without its "report"
  TraceTargets targets;
  RunRecords records;      // with nothing told yet
  QString trace_key;       // names the paths
  QList<UiText> failures;  // what could not be prepared; the run goes on without it
};

// Waits for Python and the disk.
PreparedTrace prepare_trace(const TraceWishes& wishes);

// Fills trace_var_list and trace_list_list and gives the first class attribute.
QString apply_trace_rows(const QList<TraceRow>& rows, TraceTargets& targets);
