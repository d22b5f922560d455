#pragma once

#include "base/result.h"
#include "base/stop_flag.h"

// What people do with files and folders. Nothing is ever overwritten, and what fails leaves all as
// it was. A place is a folder or a file in it; the results are the new paths.

// The name can lead into subfolders. One that is taken gets a number.
Result<QString> make_file(const QString& place, const QString& name, const QByteArray& content);
Result<QString> make_folder(const QString& place, const QString& name);

// A name that is taken gets a number here, too.
Result<QString> copy_path(const QString& path, const QString& place,
                          const StopFlag& is_stopped = never_stopped);
Result<QString> move_path(const QString& path, const QString& place,
                          const StopFlag& is_stopped = never_stopped);

Result<QString> rename_path(const QString& path, const QString& new_name);
// Gives an empty path.
Result<QString> move_to_trash(const QString& path, const StopFlag& is_stopped = never_stopped);
