#pragma once

#include "analysis/python/python_lexer.h"

// What the parts of a line of code are to its reader.
enum class CodeKind : quint8 {
  Plain,
  Keyword,
  DefinedName,  // behind "def" or "class"
  String,
  Number,   // also None, True and False
  Builtin,  // names that Python has everywhere, and decorators
  Comment,
};

struct CodeSpan {
  CodeKind kind;
  int start;
  int end;

  bool operator==(const CodeSpan&) const = default;
};

// In their order, without those that are plain or white space. `start` is how the lexer enters the
// line; positions are UTF-16 units.
QList<CodeSpan> code_spans(QStringView line, LexerState start);
