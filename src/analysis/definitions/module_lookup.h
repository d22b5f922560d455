#pragma once

#include <QStringList>
#include <optional>

// What the user's interpreter brings along.
struct PythonInstallation {
  QStringList folders;  // in which it looks for modules
  QStringList built_in_modules;
  QStringList compiled_suffixes;  // with which its compiled modules end
};
// Waits for Python at the first call. Empty when that can't be run.
PythonInstallation python_installation();

// Finds the source file from which an import in a file of the project would load a Python module
// such as "os.path", without loading it or its package: none when there is no such module, an empty
// text when it has no source. `level` is the number of dots before the module. Waits for Python at
// the first call.
std::optional<QString> find_imported_file(const QString& module, int level,
                                          const QString& file_path, const QString& folder_path);
