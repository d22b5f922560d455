#pragma once

#include <QStringList>

// What is typed before the text cursor, and the words that could finish it. Columns and lengths
// count UTF-16 units, as text cursors do.

// The dotted word that ends at a column; blanks may stand between them.
struct DottedWord {
  QString last;          // behind the last dot
  QStringList parts;     // before it, from the left
  qsizetype spaces = 0;  // between the word and the column
};
DottedWord split_words_at_punctuation(QStringView pyline, qsizetype colno);

// Words that begin with what stands behind the last dot, those of `lista` first. Capitals are found
// by small letters, but not the other way round.
QStringList completion_prefix_at(QStringView pyline, qsizetype colno, const QStringList& lista,
                                 const QStringList& listnew);
