#include "assist/code_for_question.h"

QString edited_code_line(const CanvasScene&) { return {}; }

QString edited_code_function(const CanvasScene&) { return {}; }

QString edited_code_structure(const CanvasScene&) { return {}; }
