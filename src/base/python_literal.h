#pragma once

#include "base/python_value.h"
#include "base/result.h"

// Reads one literal without running any code; refuses what Python's ast.literal_eval() refuses.
Result<PythonValue> parse_python_literal(QStringView text);
