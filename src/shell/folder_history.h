#pragma once

#include <QStringList>

#include "base/result.h"

// The folders that the user has worked in, the last one first, as a file with one in each line. All
// of this can run on any thread.

// None without a file.
Result<QStringList> read_folder_history(const QString& folder_history_path);
// The folder is the last one used now.
Result<> update_folder_history(const QString& folder_history_path, const QString& directory_path);
Result<> save_folder_history(const QString& folder_history_path,
                             const QStringList& folder_history_list);
