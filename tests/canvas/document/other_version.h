#pragma once

#include <QString>

// What somebody else, such as an AI, might make of a Python file. The same seed makes the same.
QString other_version(const QString& text, quint32 seed);
