#pragma once

#include <QHash>

#include "analysis/python/python_syntax.h"

// The source files of a project folder. All of this but is_py_file_of_folder() waits for the disk,
// so the window calls it on another thread.

// Python files, texts and Word documents in the folder and, without "lib" and "bin", below it. Each
// folder's own files come first.
QStringList get_py_files(const QString& directory_path, bool only_py_file = false);
// Whether they would include a file, by its path alone.
bool is_py_file_of_folder(const QString& directory_path, const QString& file_path);
Result<QStringList> get_py_files_one_level(const QString& directory_path,
                                           bool only_py_file = false);
// Python files only, also in "Lib", and with the "._a.py" that macOS puts beside others.
QStringList get_py_files0(const QString& directory_path);

struct WordsOfFiles {
  QHash<QString, int> counts;
  QStringList unreadable_files;  // Word documents, for example
};
WordsOfFiles count_words_in_py_files(const QString& folder_path);

// Of all Python files, by name without the folder. Of files with the same name the last one stays.
using SyntaxTrees = QList<std::pair<QString, SyntaxNode>>;
Result<SyntaxTrees> creat_ast_for_all_py_file(const QString& folder_path);

// The lines that change one of the traced variables, of all Python files together and each once.
Result<QList<int>> get_tra_linenos_in_folder(const QString& folder_path,
                                             const QStringList& traced_names);
