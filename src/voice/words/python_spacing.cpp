#include "voice/words/python_spacing.h"

#include "analysis/python/python_lexer.h"
#include "base/python_text.h"
#include "base/source_text.h"
#include "base/word_text.h"

namespace {

// An emoji, too, which has two parts.
bool is_in_word(QChar character) {
  return character.isLetterOrNumber() || character == '_' || character.isSurrogate();
}

QStringView last_word(QStringView text) {
  qsizetype start = text.size();
  while (start > 0 && is_in_word(text[start - 1])) --start;
  return text.sliced(start);
}

// The last bracket that is still open, or a null character.
QChar open_bracket(QStringView text) {
  int closed = 0;
  for (auto place = text.rbegin(); place != text.rend(); ++place) {
    if (QStringView(u")]}").contains(*place)) ++closed;
    if (QStringView(u"([{").contains(*place) && closed-- == 0) return *place;
  }
  return {};
}

// Whether a sign that follows would join two values, as in "a - b", or belong to the second one.
bool ends_with_value(QStringView text) {
  text = text.trimmed();
  if (text.isEmpty() || is_python_keyword(last_word(text))) return false;
  return is_in_word(text.back()) || QStringView(u")]}'\"").contains(text.back());
}

// Behind a sign that ends no value.
bool needs_blank_after_sign(QStringView before) {
  const QChar sign = before.back();
  QStringView rest = before.chopped(1);
  if (QStringView(u"([{.~'\"").contains(sign)) return false;
  if (sign == ':') return open_bracket(rest) != '[';
  if (sign == '=') {
    while (rest.endsWith('=')) rest.chop(1);
    return rest.endsWith(' ') || !ends_with_value(rest) || open_bracket(rest) != '(';
  }
  if (!QStringView(u"+-*@").contains(sign)) return true;
  while (rest.endsWith(sign)) rest.chop(1);
  return ends_with_value(rest);
}

// With which a text began that has not ended, or a null character.
QChar open_quote(QStringView line) {
  const QString continued = line.toString() + '\\';  // or the text would end with the line
  return QLatin1Char(line_shape(continued, {}).end.quote);
}

// "==" and the like, of which each sign may come by itself.
bool is_one_sign(QChar sign, QChar next) {
  if (next == '=') return QStringView(u"=!<>+-*/%&|^@:").contains(sign);
  return sign == next ? QStringView(u"*/<>").contains(sign) : sign == '-' && next == '>';
}

bool is_string_prefix(QStringView word) {
  return !word.isEmpty() && word.size() <= 2 && std::ranges::all_of(word, [](QChar letter) {
    return QStringView(u"fFrRbBuU").contains(letter);
  });
}

bool begins_value(QStringView text) {
  return !text.isEmpty() &&
         (is_in_word(text.front()) || QStringView(u"'\"([{").contains(text.front()));
}

}  // namespace

bool continues_word(QStringView text, QStringView next) {
  return !text.isEmpty() && !next.isEmpty() && is_in_word(text.back()) && is_in_word(next.front());
}

bool needs_blank(QStringView before, QStringView next) {
  if (is_blank(before) || next.isEmpty()) return false;
  const QChar last = before.back();
  const QChar first = next.front();
  if (last.isSpace() || first.isSpace()) return false;
  if (QStringView(u")]},;:").contains(first) && next != u":=") return false;
  if (is_one_sign(last, first)) return false;
  if (last.isDigit() && first.isDigit()) return false;  // of one number
  const QChar quote = open_quote(before);
  if (!quote.isNull() && (quote == last || quote == first)) return false;
  if (!ends_with_value(before)) {
    const QStringView word = last_word(before);
    if (!word.isEmpty() || (last == '.' && is_python_keyword(next))) return true;
    return needs_blank_after_sign(before);
  }
  if (next == u"=") return open_bracket(before) != '(';
  if (first == '{') return is_in_word(last);  // in a text
  if (QStringView(u".([_").contains(first)) return false;
  if ((first == '\'' || first == '"') && is_string_prefix(last_word(before))) return false;
  const QStringView rest = before.chopped(1);
  const bool is_name = rest.isEmpty() || !(is_in_word(rest.back()) || rest.back() == '.');
  if (last == '_' && !is_name) return false;  // it goes on
  return !contains_cjk_ideograph(before.last(1)) || !contains_cjk_ideograph(next.first(1));
}

QString fit_rest_of_line(QStringView before, const QString& rest) {
  const QStringView next = QStringView(rest).sliced(rest.startsWith(' '));
  if (!begins_value(next) || open_quote(before) == next.front()) return rest;
  return (needs_blank(before, next) ? " " : "") + next.toString();
}
