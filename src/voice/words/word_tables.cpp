#include "voice/words/word_tables.h"

#include "base/python_text.h"

namespace {

const QStringList& buchangyong_python_punctuations() {
  static const QStringList rare_signs = split_words(
      u"!= < > <= >= += -= *= /= %= **= //= % ** // ; @ -> ... __ & | ^ ~ << >> &= |= ^= <<= >>=");
  return rare_signs;
}

const QStringList& changyong_punc() {
  static const QStringList common_signs = split_words(u"= () . , : [] {} _ == + - * /");
  return common_signs;
}

const QMap<QString, QString>& named_signs() {
  static const QMap<QString, QString> signs = {
      {"大于", ">"},    {"小于", "<"},      {"等于", "="},    {"加等于", "+="}, {"减等于", "-="},
      {"除等于", "/="}, {"乘等于", "*="},   {"不等", "!="},   {"冒号", ":"},    {"逗号", ","},
      {"引号", "''"},   {"双引号", "\"\""}, {"除号", "/"},    {"乘号", "*"},    {"加号", "+"},
      {"减号", "-"},    {"括号", "()"},     {"中括号", "[]"}, {"大括号", "{}"}};
  return signs;
}

}  // namespace

const QStringList& python_punctuations() {
  static const QStringList signs = changyong_punc() + buchangyong_python_punctuations();
  return signs;
}

const QStringList& python_keywords() {
  static const QStringList words =
      buchangyong_python_punctuations() +
      QStringList{"def ():",  "if :",     "else:",  "elif :",  "for :",      "while :", "try:",
                  "except :", "finally:", "with :", "class :", "nonlocal",   "lambda",  "del",
                  "yield",    "async",    "await",  "main",    "print(\"\")"};
  return words;
}

QString command_switch_to_punc(const QString& text) { return named_signs().value(text); }

bool begins_punc(const QString& text) {
  const auto name = named_signs().lowerBound(text);  // the first that could
  return !text.isEmpty() && name != named_signs().end() && name.key().startsWith(text);
}
