#pragma once

#include <QObject>
#include <functional>

#include "base/ui_text.h"

// Shows a folder in the desktop's file browser, or a file in the program that belongs to it. Waits
// for none of them; `failed` is called when nothing opens and `owner` still lives.
void open_path_in_system(const QString& path, QObject* owner,
                         const std::function<void(const UiText&)>& failed);
