#include "base/system_opener.h"

#include <QProcess>

void open_path_in_system(const QString& path, QObject* owner,
                         const std::function<void(const UiText&)>& failed) {
#if defined(Q_OS_MACOS)
  const QString opener = "open";
#elif defined(Q_OS_WIN)
  const QString opener = "explorer";
#else
  const QString opener = "xdg-open";
#endif
  // Nobody's child, and with no pipe to write to: what it opens outlives this program.
  auto* process = new QProcess;
  process->setProcessChannelMode(QProcess::ForwardedChannels);
  QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
  QObject::connect(process, &QProcess::errorOccurred, process, &QObject::deleteLater);
  QObject::connect(process, &QProcess::finished, owner, [path, failed](int exit_code) {
    if (exit_code != 0)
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
  process->start(opener, {path});
}
