#include "assist/run_request.h"

bool collect_ask_for_run_info(const Json&, const DebugRecords&) { return false; }
void follow_paths(const Json&, const DebugRecords&) {}
