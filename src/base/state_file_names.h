#pragma once

#include <QString>

// Where the program keeps what belongs to a Python file, below its resource folder `up_res_path`.
// The whole path of the file becomes one name.

// Two files can share this name (/a_b/c.py and /a/b_c.py): what is stored has to say whose it is.
QString state_file_name(const QString& py_file_path, const QString& suffix);
QString json_file_path(const QString& up_res_path, const QString& py_file_path);

// A safety copy is nobody else's.
QString backup_file_path(const QString& up_res_path, const QString& py_file_path);

// Puts `suffix` in the place of the last ".py" and what follows it, or behind a path without one.
QString replace_py_with_json_or_pkl(const QString& py_file_path, const QString& suffix);
