#pragma once

#include "analysis/python/python_lexer.h"

// The tokens of a line with the code in its f-strings: {a} in place of f"the {a:>9}".
QList<PythonToken> code_tokens(QStringView line, LexerState start);

// Whether such a token is `name` in f(name=1), or a parameter with a value.
bool is_argument_name(QStringView line, LexerState start, const QList<PythonToken>& tokens,
                      qsizetype index);
