#pragma once

#include <QString>

// So many lines that people wrote.
QString python_source(int line_count);
