#pragma once

#include <QStringList>

// Texts that are chosen by their number in the list.

const QStringList& python_punctuations();  // all signs, the common ones first
const QStringList& python_keywords();      // the other signs, then words

// The sign with this Chinese name, or nothing.
QString command_switch_to_punc(const QString& text);
// Whether such a name begins with the text.
bool begins_punc(const QString& text);
