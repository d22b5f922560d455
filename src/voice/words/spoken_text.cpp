#include "voice/words/spoken_text.h"

#include <QRegularExpression>

Result<std::optional<QString>> find_whole_word(const QString& text, const QString& word) {
  const QRegularExpression pattern("\\b" + word + "\\b",
                                   QRegularExpression::UseUnicodePropertiesOption);
  if (!pattern.isValid())
    return Error{ui_text("“%1” is no search pattern: %2", "“%1”不是有效的搜索模式：%2")
                     .arg(word, pattern.errorString())};
  std::optional<QString> found;
  for (const QRegularExpressionMatch& match : pattern.globalMatch(text))
    found = text.first(match.capturedEnd());
  return found;
}

QString cut_at_repeated_paragraph(QStringList lines, qsizetype lines_per_paragraph) {
  while (lines.size() > 1 && lines[0].isEmpty() && lines[1].isEmpty()) lines.removeFirst();
  QSet<QStringList> known;
  qsizetype end = 0;
  for (; end + lines_per_paragraph <= lines.size(); end += lines_per_paragraph) {
    const QStringList paragraph = lines.sliced(end, lines_per_paragraph);
    if (known.contains(paragraph)) return lines.first(end).join('\n');
    known += paragraph;
  }
  return lines.join('\n');
}

QMap<QString, int> compose_number_words(const QMap<QString, int>& units_dict,
                                        const QMap<QString, int>& tens_dict) {
  QMap<QString, int> numbers;
  for (const auto& [tens, tens_value] : tens_dict.asKeyValueRange())
    for (const auto& [unit, value] : units_dict.asKeyValueRange())
      if (value != 0) numbers[tens + ' ' + unit] = tens_value + value;
  return numbers;
}

double jaccard_similarity(const QSet<QString>& code1, const QSet<QString>& code2) {
  const qsizetype common = (QSet(code1) & code2).size();
  const qsizetype all = code1.size() + code2.size() - common;
  return all == 0 ? 0 : double(common) / double(all);
}
