#pragma once

#include <QStringList>

#include "base/result.h"

// Beside the program and, for a program that is installed where nothing can be written, in the
// user's data folder.
QStringList resource_folder_places();

// The folder dromble_resource in the first place that can be written, made and filled where
// anything is missing. What stands there is never overwritten: settings, word lists and keys live
// in it.
Result<QString> ensure_resource_folder(const QStringList& places = resource_folder_places());
