#pragma once

#include "analysis/definitions/find_definition.h"
#include "analysis/definitions/source_definitions.h"

// A name that is used somewhere in a file.
struct UsedName {
  QStringList names;  // with its owners: self, a and name for self.a.name
  int lineno = 0;
  int column = 0;  // of the last name

  CodePlace place() const { return {lineno, column}; }
};

// Finds what a name means to Python, in its own file or where it is imported from: variables of
// every kind, functions, classes, modules, and what an object has by its class or inherits. What
// only the running program would tell, such as the class of a parameter, is guessed from the code
// around.
DefinitionResult search_everywhere(const UsedName& use, const QString& file_path,
                                   const SourceDefinitionsPtr& source, const QString& folder_path);
