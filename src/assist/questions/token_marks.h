#pragma once

#include <QStringList>

#include "analysis/python/python_lexer.h"

// What is worth telling about a name in a line of code.
enum class NameMark {
  Plain,
  OwnCall,  // a function or class of the file is called
  Changed,  // assigned, or changed in place by a method such as append()
  Unused    // a check has called it so
};

struct MarkedToken {
  TokenKind kind;
  QString text;
  NameMark mark = NameMark::Plain;
};

// Each of `unuse_names0` marks its first occurrence only. Own names count with an underscore
// inside, since others are too often those of methods elsewhere.
QList<MarkedToken> mark_name_tokens(const QString& line, const QStringList& own_names,
                                    const QStringList& unuse_names0);
