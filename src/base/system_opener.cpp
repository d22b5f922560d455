/*
 * Opens files and folders with the desktop's own command and reports the outcome through
 * callbacks. Both public openers choose a command and hand it to run_opener, which starts it
 * without waiting for its end. The callbacks hang on the owner: once it is destroyed they no
 * longer run, while the process object still deletes itself.
 */
#include "base/system_opener.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QFileInfo>
#include <QProcess>

#include "base/platform_names.h"

namespace {

// The last part of the command is what is to be opened.
void run_opener(
    const QStringList& command, QObject* owner, const std::function<void(const UiText&)>& failed,
    const std::function<void()>& opened = [] {}) {
  const QString opener = command.first();
  const QString path = command.last();
  // Nobody's child, and with no pipe to write to: what it opens outlives this program.
  auto* process = new QProcess;
  process->setProcessChannelMode(QProcess::ForwardedChannels);
  QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
  // A command that fails to start never emits finished, so both signals must release the object.
  // Deletion waits for the event loop, which keeps errorString() usable in the handler below.
  QObject::connect(process, &QProcess::errorOccurred, process, &QObject::deleteLater);
  QObject::connect(
      process, &QProcess::finished, owner, [path, opener, failed, opened](int exit_code) {
        if (exit_code == 0 || opener == "explorer") return opened();  // which always ends with 1
        failed(ui_text("No program could open %1. Install one for such files, or choose it in the "
                       "settings of your desktop.",
                       "没有程序能打开 %1。请安装可打开此类文件的程序，或在桌面设置中选择一个。")
                   .arg(path));
      });
  QObject::connect(process, &QProcess::errorOccurred, owner,
                   [process, path, opener, failed](QProcess::ProcessError error) {
                     if (error != QProcess::FailedToStart) return;  // the others end it
                     failed(ui_text("Could not open %1: %2: %3", "无法打开 %1：%2：%3")
                                .arg(path, opener, process->errorString()));
                   });
  process->start(opener, command.sliced(1));
}

}  // namespace

void open_path_in_system(const QString& path, QObject* owner,
                         const std::function<void(const UiText&)>& failed) {
#if defined(Q_OS_MACOS)
  const QString opener = "open";
#elif defined(Q_OS_WIN)
  const QString opener = "explorer";
#else
  const QString opener = "xdg-open";
#endif
  run_opener({opener, path}, owner, failed);
}

void show_file_in_folder(const QString& path, QObject* owner,
                         const std::function<void(const UiText&)>& failed,
                         const std::function<void()>& only_folder_opened) {
  const QStringList command = file_browser_command(detect_os_name(), path);
  // Only the xdg-open command has two parts, and it gets the folder; the others have three and
  // point at the file itself.
  const bool is_folder = command.size() == 2;
  // Some desktops end the command only when the user closes the file browser.
  const QDeadlineTimer soon(std::chrono::seconds(5));
  // Copies the timer and the callback, because the command ends after this function has returned.
  // If it ends after the five seconds, only_folder_opened is not called.
  run_opener(command, owner, failed, [=] {
    if (is_folder && !soon.hasExpired()) only_folder_opened();
  });
}

QStringList file_browser_command(const QString& os_name, const QString& path) {
  if (os_name == "macosx") return {"open", "-R", path};
  // Explorer expects backslashes in the path, so "C:/a/b.py" has to become "C:\a\b.py".
  if (os_name == "windows") return {"explorer", "/select,", QDir::toNativeSeparators(path)};
  return {"xdg-open", QFileInfo(path).absolutePath()};
}
