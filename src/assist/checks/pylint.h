#pragma once

#include <QString>
#include <atomic>

#include "base/result.h"

struct LintJob {
  QString file_path;
  QString text;         // stands for what the file holds, so the report always fits it
  QString folder_path;  // of its project; can be empty
};

// An Error says that there is none.
Result<QString> find_pylint();

// What pylint calls errors and warnings, for parse_lint_output(). It runs no code of the project
// and reads no settings. Waits for pylint, which ends as soon as `is_outdated`.
Result<QString> run_pylint(const QString& program, const LintJob& job,
                           const std::atomic<bool>& is_outdated);
