#pragma once

#include <QString>

#include "analysis/python_lexer.h"

class CodeLine;

// The agent often repeats what stands behind the text cursor, such as a closing bracket. This is
// what a line keeps of it behind a suggestion of one line.
QString kept_behind_suggestion(const CodeLine& line, int cursor, const QString& suggestion);

// The same for a text that goes between `before` and `behind`. The lexer enters the line in `start`
// and must leave it in `end`; both have a bracket more than there is.
QString kept_behind(const QString& behind, const QString& before, const QString& text,
                    LexerState start, LexerState end);

// One bracket more, or a ")" too much would not show.
LexerState with_bracket(LexerState state);
