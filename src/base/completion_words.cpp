#include "base/completion_words.h"

#include <QSet>

DottedWord split_words_at_punctuation(QStringView pyline, qsizetype colno) {
  constexpr QStringView separators = u" \t\n:()[]{}=+-*/%<>&|^!,;~@#`?\"'\\";
  qsizetype end = colno;
  while (end > 0 && pyline[end - 1] == ' ') --end;
  qsizetype start = end;
  while (start > 0 && !separators.contains(pyline[start - 1])) --start;
  QStringList parts = pyline.sliced(start, end - start).toString().split('.');
  if (parts.first().isEmpty()) parts.removeFirst();  // nothing stands before the first dot
  const QString last = parts.isEmpty() ? QString() : parts.takeLast();
  return {last, parts, colno - end};
}

QStringList completion_prefix_at(QStringView pyline, qsizetype colno, const QStringList& lista,
                                 const QStringList& listnew) {
  const QString word = split_words_at_punctuation(pyline, colno).last;
  if (word.isEmpty()) return {};
  const auto finishes_word = [&word](const QString& other) {
    return other != word && other.toLower().startsWith(word);
  };
  QStringList found;
  std::ranges::copy_if(lista, std::back_inserter(found), finishes_word);
  const QSet<QString> first(found.begin(), found.end());
  std::ranges::copy_if(listnew, std::back_inserter(found), [&](const QString& other) {
    return finishes_word(other) && !first.contains(other);
  });
  return found;
}
