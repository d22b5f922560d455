#include "assist/code_checks.h"

void CodeChecks::follow(CanvasScene&) {}
void CodeChecks::close(QDeadlineTimer) {}
