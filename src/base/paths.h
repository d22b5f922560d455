#pragma once

#include <QString>

// File systems take names of 255 bytes, and while a file is written its name has 7 more.
inline constexpr int longest_file_name = 255 - 7;

// From the root, without any "." and "..". Links are not followed.
QString whole_path(const QString& path);

// The user's own tools lie here, which control a browser. It is also the first project.
QString usual_scraper_folder();

// Whether a path is the folder itself or lies beneath it. Only the names are compared: links are
// not followed, and neither needs to exist.
bool is_path_inside_folder(const QString& self_folder_path, const QString& path2);

// Where a file is when `old_path`, itself or a folder above it, has become `new_path`. Other files
// stay, and so does what has gone to the trash and has no new path.
QString path_after_move(const QString& path, const QString& old_path, const QString& new_path);

// The name without its last extension, and that extension with its dot. Dots at the start of the
// name begin none.
std::pair<QString, QString> split_extension(const QString& path);
