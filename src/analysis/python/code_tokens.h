#pragma once

#include <optional>

#include "analysis/python/python_lexer.h"

// The tokens of a line with the code in its f-strings: {a} in place of f"the {a:>9}". `has_fields`
// tells of a string that was begun above whether it is one.
QList<PythonToken> code_tokens(QStringView line, LexerState start, bool has_fields);

// Whether such a token is `name` in f(name=1), or a parameter with a value.
bool is_argument_name(QStringView line, LexerState start, const QList<PythonToken>& tokens,
                      qsizetype index);

// Whether the string that the line leaves open has fields. Nothing when it begins none.
std::optional<bool> begins_open_fields(QStringView line, LexerState start);
