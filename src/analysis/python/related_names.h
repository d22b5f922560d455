#pragma once

#include <QSet>

#include "base/result.h"

// The names that the code reads, without those that only serve an assignment to something else than
// the attribute x of a name. The code may be indented, as a method is. Waits for Python, as
// parse_python() does.
Result<QSet<QString>> find_related_vars(const QString& code);
