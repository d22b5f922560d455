#pragma once

#include <QHash>
#include <QStringList>

// Words that begin with the same letters, as they stand in columns.
struct LetterGroups {
  QList<QStringList> grouped;        // by length, the shortest first; all long ones together
  QStringList high_frequency_words;  // in the project, most used first
  QStringList not_used_words;        // there
};

// `counts` tells how often the project uses each word. Letters that sound like a single one are
// offered, too.
LetterGroups group_letter_words(const QString& letters, QStringList suggestions,
                                const QHash<QString, int>& counts);
