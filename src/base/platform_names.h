#pragma once

#include <QString>

// Operating system and processor as the folders of the completion agent are named: "macosx",
// "linux" or "windows", and "aarch64" or "x86_64". Empty for any other.
QString detect_os_name();
QString detect_cpu_arch();

// The same for a name that a system reports of itself, such as Darwin or arm64.
QString os_folder_name(const QString& reported_name);
QString cpu_folder_name(const QString& reported_name);
