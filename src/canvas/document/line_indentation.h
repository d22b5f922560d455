#pragma once

#include <QString>

// The white space that a line of Python begins with: blanks, tabs and form feeds, which set the
// count back to 0.

qsizetype indentation_length(QStringView line);
// As people count it, a tab as 4 blanks.
int indent_width(QStringView line);
// As Python compares it, a tab up to the next multiple of 8.
int python_column(QStringView line);
// The same white space made longer or shorter at its end, with tabs where it can.
QString with_indent_width(QStringView white_space, int width, bool use_tabs);
