#include "analysis/python/code_line_words.h"

#include <QRegularExpression>
#include <array>

#include "base/list_tools.h"
#include "base/python_text.h"
#include "base/source_text.h"

namespace {

QList<LinePiece> matches(const QString& code_line, bool small_word) {
  static const QRegularExpression word(
      "[A-Za-z\\x{4e00}-\\x{9fa5}][A-Za-z0-9\\x{4e00}-\\x{9fa5}]*");
  static const QRegularExpression identifier(
      "[A-Za-z\\x{4e00}-\\x{9fa5}][A-Za-z0-9\\x{4e00}-\\x{9fa5}_]*");
  QList<LinePiece> result;
  for (const QRegularExpressionMatch& match :
       (small_word ? word : identifier).globalMatch(code_line))
    result += {match.capturedStart(), match.capturedEnd(), match.captured()};
  return result;
}

bool is_operator_pair(QStringView pair) {
  static constexpr std::array pairs = {u"//", u"**", u"==", u">=", u"<=", u"!="};
  return std::find(pairs.begin(), pairs.end(), pair) != pairs.end();
}

struct ScannedWords {
  QList<CodeWord> words;
  bool at_index = false;  // only the word there
};

ScannedWords scan_words(const QString& code_line, qsizetype index) {
  static const QString breaks = " \t\n.():,[]=+-<>!'\"*/%";
  QList<CodeWord> words;
  CodeWord current;
  bool in_string = false;
  const auto is_at_index = [&](qsizetype end) {
    return end >= index && end - current.word.size() <= index;
  };
  for (qsizetype i = 0; i < code_line.size(); ++i) {
    if (is_operator_pair(QStringView(code_line).mid(i, 2))) ++i;
    const QChar character = code_line[i];
    if (!breaks.contains(character)) {
      if (!in_string) current.word += character;
      continue;
    }
    if (!current.word.isEmpty() && !is_python_keyword(current.word) && !is_digits(current.word)) {
      if (is_at_index(i)) return {{current}, true};
      words += current;
      if (character == '.') words.last().word += "(class)";
      if (character == '(') words.last().word += "(function)";
    }
    if (character == '.')
      current.owners += current.word;
    else
      current.owners.clear();
    if (character == '\'' || character == '"') in_string = !in_string;
    current.word.clear();
  }
  if (current.word.isEmpty()) return {words};
  if (is_at_index(code_line.size())) return {{current}, true};
  return {words + QList{current}};
}

}  // namespace

QList<LinePiece> identifier_spans(const QString& code_line, bool small_word) {
  QList<LinePiece> spans;
  qsizetype end = 0;
  const auto add_gap = [&](qsizetype next) {
    if (next > end) spans += {end, next, code_line.sliced(end, next - end)};
  };
  for (const LinePiece& match : matches(code_line, small_word)) {
    add_gap(match.start);
    spans += match;
    end = match.end;
  }
  add_gap(code_line.size());
  return spans;
}

QList<LinePiece> identifier_matches(const QString& code_line) { return matches(code_line, false); }

QList<qsizetype> word_boundaries(const QString& code_line) {
  QList<qsizetype> boundaries;
  for (const LinePiece& word : matches(code_line, true)) boundaries << word.start << word.end;
  return boundaries;
}

QList<CodeWord> split_code_line_words(const QString& code_line) {
  return unique_values_in_order(scan_words(code_line, -1).words);
}

QList<CodeWord> tokenize_code_line(const QString& code_line, qsizetype index) {
  auto [words, at_index] = scan_words(code_line, index);
  if (at_index) return words;
  // What isinstance() compares with is a class, which can be called.
  for (qsizetype i = 0; i + 2 < words.size(); ++i)
    if (words[i].word == "isinstance(function)") words[i + 2].word += "(function)";
  words = unique_values_in_order(words);
  words.removeIf([](const CodeWord& entry) {
    const char32_t first = entry.word.toUcs4().first();
    return entry.word == "isinstance(function)" || entry.word == "print(function)" ||
           (first != '_' && !QChar::isLetter(first));
  });
  return words;
}
