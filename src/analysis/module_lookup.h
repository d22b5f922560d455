#pragma once

#include <QStringList>
#include <optional>

// Finds the source file from which a Python module such as "os.path" would be loaded, without
// loading it or its package: none when there is no such module, an empty text when it has no
// source.

// In these folders, then in those of the interpreter. Waits for Python at the first call.
std::optional<QString> find_module_file(const QString& module, const QStringList& folders = {});
// In these folders alone.
std::optional<QString> find_module_below(const QString& module, const QStringList& folders);
// As an import in a file of the project does; `level` is the number of dots before the module.
std::optional<QString> find_imported_file(const QString& module, int level,
                                          const QString& file_path, const QString& folder_path);
