#pragma once

#include <QList>
#include <QStringList>

// The words of one line of code, for those who point at them. The line is not parsed, so it may be
// unfinished; positions are UTF-16 units.

struct LinePiece {
  qsizetype start = 0;
  qsizetype end = 0;
  QString text;

  bool operator==(const LinePiece&) const = default;
};
// The whole line, as identifiers and what stands between them. With `small_word`, the parts of a
// name between its underscores are identifiers of their own.
QList<LinePiece> identifier_spans(const QString& code_line, bool small_word = false);
// The identifiers alone.
QList<LinePiece> identifier_matches(const QString& code_line);
// Start and end of each small word in turn.
QList<qsizetype> word_boundaries(const QString& code_line);

struct CodeWord {
  QString word;        // "(class)" behind it marks a following dot, "(function)" a parenthesis
  QStringList owners;  // os and path in os.path.join; an empty one is a call or subscript

  bool operator==(const CodeWord&) const = default;
};
// Every word outside quotes once.
QList<CodeWord> split_code_line_words(const QString& code_line);
// Names only. With an index, the one word in or directly before it, without a mark; all of them
// when no word stands there.
QList<CodeWord> tokenize_code_line(const QString& code_line, qsizetype index = -1);
