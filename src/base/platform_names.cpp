/*
 * Turns the names that Qt reports for system and processor into folder names; one that is not
 * known here gives an empty string.
 */
#include "base/platform_names.h"

#include <QSysInfo>

QString detect_os_name() {
  const QString kernel = QSysInfo::kernelType();
  // Qt calls the kernel of Windows "winnt", which os_folder_name() does not know.
  return os_folder_name(kernel == "winnt" ? "windows" : kernel);
}

QString detect_cpu_arch() { return cpu_folder_name(QSysInfo::currentCpuArchitecture()); }

QString os_folder_name(const QString& reported_name) {
  const QString name = reported_name.toLower();
  if (name == "darwin") return "macosx";
  return name == "linux" || name == "windows" ? name : QString();
}

QString cpu_folder_name(const QString& reported_name) {
  const QString name = reported_name.toLower();
  if (name == "arm64") return "aarch64";
  return name == "aarch64" || name == "x86_64" ? name : QString();
}
