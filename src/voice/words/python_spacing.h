#pragma once

#include <QString>

// Where blanks stand in Python as people write it.

// Whether a blank belongs between two texts.
bool needs_blank(QStringView before, QStringView next);
// The rest of a line behind `before`, with a blank in front of its first word or without.
QString fit_rest_of_line(QStringView before, const QString& rest);
// Whether the last word of one text and the first of the next one would be a single one.
bool continues_word(QStringView text, QStringView next);
