#pragma once

#include <QString>

class CodeLine;

// The agent often repeats what stands behind the text cursor, such as a closing bracket. This is
// what a line keeps of it behind a suggestion of one line.
QString kept_behind_suggestion(const CodeLine& line, int cursor, const QString& suggestion);
