#pragma once

#include <QString>

// Whether a path is the folder itself or lies beneath it. Only the names are compared: links are
// not followed, and neither needs to exist.
bool is_path_inside_folder(const QString& self_folder_path, const QString& path2);

// The name without its last extension, and that extension with its dot. Dots at the start of the
// name begin none.
std::pair<QString, QString> split_extension(const QString& path);
