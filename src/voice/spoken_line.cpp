#include "voice/spoken_line.h"

#include "analysis/python_lexer.h"
#include "base/python_text.h"
#include "base/source_text.h"
#include "base/text_difference.h"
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

bool continues_word(QStringView text, QStringView next) {
  return !text.isEmpty() && !next.isEmpty() && is_in_word(text.back()) && is_in_word(next.front());
}

}  // namespace

bool needs_blank(QStringView before, QStringView next) {
  if (is_blank(before) || next.isEmpty()) return false;
  const QChar last = before.back();
  const QChar first = next.front();
  if (last.isSpace() || first.isSpace()) return false;
  if (QStringView(u")]},;:").contains(first) && next != u":=") return false;
  if (is_one_sign(last, first)) return false;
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

qsizetype SpokenLine::follow(const QString& text, qsizetype watched) {
  const auto [start, old_end, new_end] = difference_of(text_, text);
  const QStringView typed = QStringView(text).sliced(start, new_end - start);
  qsizetype now = -1;
  QList<SpokenPart> left;
  for (qsizetype i = 0; i < parts_.size(); ++i) {
    SpokenPart part = parts_[i];
    // Letters that are typed at its edge change a word, too.
    if (part.start - continues_word(typed, part.gap + part.text) >= old_end)
      part.start += new_end - old_end;
    else if (part.end() + continues_word(part.text, typed) > start)
      continue;
    if (i == watched) now = left.size();
    left += part;
  }
  parts_ = left;
  text_ = text;
  return now;
}

void SpokenLine::add(const SpokenPart& part) {
  constexpr qsizetype most = 7;  // four words and what stands between them
  parts_ += part;
  write(parts_.last());
  while (parts_.size() > most) parts_.removeFirst();
}

void SpokenLine::change(qsizetype number, const QString& text) {
  replace(number, number, text, false);
}

void SpokenLine::pick(qsizetype number, const QString& text) {
  SpokenPart& part = parts_[number];
  part.others.removeAll(text);
  part.others.prepend(part.text);
  change(number, text);
}

void SpokenLine::remove(qsizetype number) {
  qsizetype first = number;
  qsizetype last = number;
  const bool joins = parts_[number].is_guess();
  if (!joins && is_joined(number + 1) && parts_[number + 1].is_guess())
    ++last;
  else if (!joins && is_joined(number) && parts_[number - 1].is_guess())
    --first;
  replace(first, last, {}, joins);
}

bool SpokenLine::is_joined(qsizetype number) const {
  return number > 0 && number < parts_.size() && parts_[number - 1].end() == parts_[number].start;
}

void SpokenLine::write(SpokenPart& part, bool joins) {
  part.start = text_.size();
  part.gap = !joins && needs_blank(text_, part.text) ? " " : "";
  text_ += part.gap + part.text;
}

// Without a text the parts go. The next one gets a new gap, or none when it `joins` those before.
void SpokenLine::replace(qsizetype first, qsizetype last, const QString& text, bool joins) {
  const bool has_next = is_joined(last + 1);
  const qsizetype old_end = parts_[has_next ? last + 1 : last].end();
  const QString rest = text_.sliced(old_end);
  text_.truncate(parts_[first].start);
  if (text.isEmpty()) {
    parts_.remove(first, last - first + 1);
  } else {
    parts_[first].text = text;
    write(parts_[first++]);
  }
  if (has_next) write(parts_[first++], joins);
  const QString fitted = fit_rest_of_line(text_, rest);
  const qsizetype growth = text_.size() + fitted.size() - old_end - rest.size();
  for (; first < parts_.size(); ++first) parts_[first].start += growth;
  text_ += fitted;
}
