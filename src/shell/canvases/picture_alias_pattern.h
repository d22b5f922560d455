#pragma once

#include <QRegularExpression>
#include <QStringList>

// What those of the files that are pictures can be called in a text.
QStringList picture_aliases(const QStringList& file_names);

// Finds any of the names, the longest one where several fit.
QRegularExpression picture_alias_pattern(QStringList aliases);
