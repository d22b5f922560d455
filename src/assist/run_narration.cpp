#include "assist/run_narration.h"

QString print_trace_info_of_paths_text(const TraceTargets&, RunRecords&) { return {}; }
