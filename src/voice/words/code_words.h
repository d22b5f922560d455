#pragma once

#include <QHash>
#include <QMap>
#include <QStringList>

// Python's keywords as they are said.
const QStringList& spoken_keywords();

// "parseHTMLFile" is parse, html and file.
QStringList spoken_parts(const QString& name);

// The words that a recogniser has to know to hear code: the parts of its names.
struct CodeWords {
  // Python's own words, then the user's as he has written them, then those that are used most.
  QStringList to_hear;
  // How the code writes them, where that is not in small letters.
  QHash<QString, QString> written;
};

// From how often names are used in the file that the user works on, how often words are in all open
// files, and what he says often.
CodeWords code_words(const QMap<QString, int>& names, const QHash<QString, int>& project_words,
                     const QStringList& short_word_list);
