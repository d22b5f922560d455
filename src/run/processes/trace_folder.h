#pragma once

#include <QTemporaryDir>
#include <memory>

#include "base/ordered_json.h"

// The launcher with the settings of one run and the file for its reports, in a folder that only the
// user can read.
class TraceFolder {
 public:
  TraceFolder();

  // Waits for the disk.
  static Result<std::shared_ptr<const TraceFolder>> make(JsonObject settings);

  QStringList arguments() const;  // for the interpreter
  QString report_file() const { return folder_.filePath("report"); }

 private:
  Result<> write_files(const JsonObject& settings) const;

  QTemporaryDir folder_;
};
