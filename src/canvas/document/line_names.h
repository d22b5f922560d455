#pragma once

#include "analysis/python/defined_names.h"

class CanvasDocument;
class CodeLine;

// What a line of Python brings into being. The names are found by their tokens, so unfinished code
// around them does no harm.

struct CreatedFunction {
  QString name;
  int line_number = 0;
  QStringList parameters;

  bool operator==(const CreatedFunction&) const = default;
};

struct CreatedClass {
  QString name;
  int line_number = 0;

  bool operator==(const CreatedClass&) const = default;
};

struct ImportedName {
  QString name;        // "*" for all that the module has
  QString bound_name;  // "a" for "import a.b"
  QString module;      // as written, with the dots of a relative import

  bool operator==(const ImportedName&) const = default;
};

struct LineNames {
  QList<CreatedFunction> func_creat;
  QList<CreatedClass> class_creat;
  QList<DefinedName> defind_args;
  QList<ImportedName> import_creat;

  bool operator==(const LineNames&) const = default;
};

// Of all statements on the line, with the lines that continue it; these have no names of their own.
// Either line of a header may be given.
LineNames names_of_line(const CanvasDocument& document, const CodeLine& line);
