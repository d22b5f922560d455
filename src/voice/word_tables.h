#pragma once

#include <QStringList>

// Texts that are chosen by their number in the list.

const QStringList& changyong_punc();       // the common signs
const QStringList& python_punctuations();  // all signs, those first
const QStringList& python_keywords();      // the other signs, then words

// The sign with this Chinese name, or nothing.
QString command_switch_to_punc(const QString& text);
