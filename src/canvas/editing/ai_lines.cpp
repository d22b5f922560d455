#include "canvas/editing/ai_lines.h"

void add_lines_for_ai_scene(CanvasScene&, const QString&) {}

void clear_all_ai_lines(CanvasScene&) {}

QString get_question_with_code(const CanvasScene&) { return {}; }
