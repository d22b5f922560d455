#pragma once

#include <QObject>
#include <functional>

#include "base/ui_text.h"

// Shows a folder in the desktop's file browser, or a file in the program that belongs to it. Waits
// for none of them; `failed` is called when nothing opens and `owner` still lives.
void open_path_in_system(const QString& path, QObject* owner,
                         const std::function<void(const UiText&)>& failed);

// Shows a file in its folder, in the desktop's file browser. Where the browser can't point at the
// file, `only_folder_opened` is called once the folder is there.
void show_file_in_folder(const QString& path, QObject* owner,
                         const std::function<void(const UiText&)>& failed,
                         const std::function<void()>& only_folder_opened);

// The program that does it on the named system, then its arguments.
QStringList file_browser_command(const QString& os_name, const QString& path);
