#include "app/startup.h"

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <QTimer>
#include <csignal>
#include <filesystem>

#include "analysis/python/python_syntax.h"
#include "app/macos_launcher.h"
#include "base/app_state.h"
#include "base/background.h"
#include "base/error_log.h"
#include "base/files.h"
#include "base/printing.h"

namespace {

[[noreturn]] void log_and_abort() {
  if (const std::exception_ptr error = std::current_exception())
    log_unhandled_exception(error, "the program could not go on");
  std::abort();
}

Result<> copy_launcher_to_desktop(const QString& bundle) {
  namespace fs = std::filesystem;
  const fs::path source = QFileInfo(bundle).filesystemFilePath();
  const QString desktop = QDir::homePath() + "/Desktop/" + QFileInfo(bundle).fileName();
  const fs::path target = QFileInfo(desktop).filesystemFilePath();
  std::error_code error;
  fs::remove_all(target, error);
  if (!error) fs::copy(source, target, fs::copy_options::recursive, error);
  if (error) {
    const QString reason = QString::fromStdString(error.message());
    return Error{ui_text("%1: %2", "%1：%2").arg(desktop, reason)};
  }
  emit_message("App copied to desktop: " + desktop);
  return {};
}

Result<> build_launcher(const QString& resource_folder, const QString& python_path) {
  const QString bundle = resource_folder + "/DROMBLE.app";
  if (QFileInfo::exists(bundle)) return {};
  if (Result<> built = build_macos_app_bundle(python_path, resource_folder + "/main.py", "DROMBLE",
                                              resource_folder, resource_folder + "/1.icns",
                                              app_state().error_log_file);
      !built)
    return built;
  return copy_launcher_to_desktop(bundle);
}

void follow_interpreter(const QString& resource_folder) {
  const Result<QString> python_path = write_python_path_file(resource_folder);
  if (!python_path) return log_error(python_path.error().english);
  set_python_interpreter(*python_path);
  if (QStandardPaths::findExecutable("osacompile").isEmpty()) return;
  if (const Result<> built = build_launcher(resource_folder, *python_path); !built)
    log_error("Create App failed: " + built.error().english);
}

}  // namespace

void startup_prepare(const QString& resource_folder) {
  app_state().error_log_file = resource_folder + "/Plenwick_res/error_log.txt";
  QFile(app_state().error_log_file).open(QIODevice::Append);  // creates an empty one
  std::set_terminate(log_and_abort);
  std::signal(SIGPIPE, SIG_IGN);  // a closed standard output must not end the program

  // The window comes up first.
  QTimer::singleShot(0, qApp, [resource_folder] {
    in_background([resource_folder] { follow_interpreter(resource_folder); });
  });
}

Result<QString> write_python_path_file(const QString& resource_folder) {
  // Only the interpreter itself knows: `python3` can be a script that chooses one.
  QProcess python;
  python.start("python3",
               {"-I", "-c",
                "import os, sys; "
                "sys.stdout.buffer.write(os.fsencode(os.path.realpath(sys.executable)))"});
  constexpr int patience = 5000;
  const bool ended = python.waitForFinished(patience) && python.exitCode() == 0;
  const QByteArray path = python.readAllStandardOutput();
  if (!ended || path.isEmpty())
    return Error{ui_text("The Python interpreter python3 does not answer: %1",
                         "Python 解释器 python3 没有回应：%1")
                     .arg(python.error() == QProcess::UnknownError
                              ? QString::fromUtf8(python.readAllStandardError())
                              : python.errorString())};
  if (const Result<> written = write_file(resource_folder + "/Plenwick_res/python_path.txt", path);
      !written)
    return Error{written.error()};
  return QString::fromUtf8(path);
}

int traced_start_timer(QObject& object, int interval, Qt::TimerType type) {
  log_error_with_stack();
  return object.startTimer(interval, type);
}
