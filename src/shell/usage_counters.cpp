#include "shell/usage_counters.h"

QString UsageCounters::report(const UserSettings&, const QDateTime&) const { return {}; }
