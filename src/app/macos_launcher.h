#pragma once

#include "base/result.h"

// Builds an application for macOS that a double click starts: it runs `main_py_path` with the
// interpreter `python_path` and writes into the error log when that fails. The script and the
// bundle go to `output_dir`, which must be writable; `osacompile` compiles them.
Result<> build_macos_app_bundle(const QString& python_path, const QString& main_py_path,
                                const QString& app_name, const QString& output_dir,
                                const QString& icon_path, const QString& error_log_path);
