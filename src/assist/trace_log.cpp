#include "assist/trace_log.h"

QString simplify_trace_log(const QString&) { return {}; }
