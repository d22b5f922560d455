#pragma once

#include <QList>
#include <functional>
#include <memory>
#include <mutex>

#include "base/result.h"

// Where a file is that somebody writes. Whoever moves the file holds the lock meanwhile, so that
// nothing is written to the place that it leaves.
struct FilePlace {
  std::mutex mutex;
  QString path;  // none once the file is in the trash; then nothing is written any more
};
using FilePlacePtr = std::shared_ptr<FilePlace>;

// Runs `move`, which takes the file or folder at `old_path` elsewhere and gives its new path, or
// none for the trash. The places are of files at or below the old path and follow.
Result<QString> move_open_files(QList<FilePlacePtr> places, const QString& old_path,
                                const std::function<Result<QString>()>& move);
