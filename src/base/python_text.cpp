/*
 * Applies Python's text rules to Qt strings: trimming, splitting, classifying, and reading and
 * writing numbers. The functions keep no state and build on a few tests of single characters,
 * above all is_python_space(). Where a character may take two UTF-16 units, they convert to UCS-4
 * or step over surrogate pairs; positions and sizes of white space stay in units.
 */
#include "base/python_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

// The set at which Python's str.splitlines() breaks. 0x1f is white space too but ends no line.
bool is_line_boundary(QChar character) {
  switch (character.unicode()) {
    case 0x0a:
    case 0x0b:
    case 0x0c:
    case 0x0d:
    case 0x1c:
    case 0x1d:
    case 0x1e:
    case 0x85:
    case 0x2028:
    case 0x2029:
      return true;
    default:
      return false;
  }
}

// Characters without upper and lower case do not count, but there must be one that has them.
bool all_cased(QStringView text, QChar::Category wanted, QChar::Category other) {
  bool found = false;
  for (const uint character : text.toUcs4()) {
    const QChar::Category category = QChar::category(character);
    // A titlecase letter, one character that joins a capital and a small letter, makes a text
    // neither upper nor lower case.
    if (category == other || category == QChar::Letter_Titlecase) return false;
    found |= category == wanted;
  }
  return found;
}

}  // namespace

bool is_python_space(QChar character) {
  // QChar::isSpace() does not count the separators 0x1c to 0x1f, which Python's str.isspace()
  // does.
  return character.isSpace() || (character >= QChar(0x1c) && character <= QChar(0x1f));
}

// An empty text is blank too.
bool is_blank(QStringView text) { return std::all_of(text.begin(), text.end(), is_python_space); }

QString strip(QStringView text) { return strip_left(strip_right(text)); }

QString strip_left(QStringView text) { return text.sliced(indentation_size(text)).toString(); }

QString strip_right(QStringView text) {
  qsizetype size = text.size();
  while (size > 0 && is_python_space(text[size - 1])) --size;
  return text.first(size).toString();
}

qsizetype indentation_size(QStringView line) {
  // A line of nothing but white space gives its whole length, which lets strip_left() return an
  // empty text. A tab counts as one.
  return std::find_if_not(line.begin(), line.end(), is_python_space) - line.begin();
}

QStringList split_lines(QStringView text, LineEnds ends) {
  QStringList lines;
  qsizetype start = 0;
  while (start < text.size()) {
    qsizetype end = start;
    while (end < text.size() && !is_line_boundary(text[end])) ++end;
    qsizetype next = std::min(end + 1, text.size());
    // CR LF is one boundary: "a\r\nb" gives a and b without an empty line between. That `next`
    // lies inside the text also proves that `end` does.
    if (next < text.size() && text[end] == '\r' && text[next] == '\n') ++next;
    lines += text.sliced(start, (ends == LineEnds::Keep ? next : end) - start).toString();
    start = next;
  }
  return lines;
}

QStringList file_lines(const QString& text, LineEnds ends) {
  QStringList lines;
  for (qsizetype start = 0; start < text.size();) {
    const qsizetype feed = text.indexOf('\n', start);
    // A last line without a line feed ends with the text. A carriage return stays part of its
    // line.
    const qsizetype end = feed < 0 ? text.size() : feed;
    const qsizetype next = std::min(end + 1, text.size());
    lines += text.sliced(start, (ends == LineEnds::Keep ? next : end) - start);
    start = next;
  }
  return lines;
}

QString with_line_feeds(QString text) {
  // The pair must go first, or each CR LF would become two line feeds.
  if (text.contains('\r')) text.replace("\r\n", "\n").replace('\r', '\n');
  return text;
}

QString python_source(QString text) {
  if (text.startsWith(QChar::ByteOrderMark)) text.remove(0, 1);
  return with_line_feeds(std::move(text));
}

QStringList split_words(QStringView text) {
  QStringList words;
  qsizetype start = 0;
  while (start < text.size()) {
    if (is_python_space(text[start])) {
      ++start;
      continue;
    }
    qsizetype end = start;
    while (end < text.size() && !is_python_space(text[end])) ++end;
    words += text.sliced(start, end - start).toString();
    start = end;
  }
  return words;
}

bool is_digits(QStringView text) {
  const QList<uint> all = text.toUcs4();
  // digitValue() also knows superscripts, which read_integer() refuses because it asks for the
  // decimal category.
  return !all.isEmpty() &&
         std::all_of(all.begin(), all.end(), [](uint c) { return QChar::digitValue(c) >= 0; });
}

bool is_letter_or_number(char32_t character) { return QChar::isLetterOrNumber(character); }

bool is_printable(char32_t character) {
  const QChar::Category category = QChar::category(character);
  // Relies on the order of QChar::Category: marks and numbers stand before the separators,
  // letters, punctuation and symbols after Other_NotAssigned. What lies between, lone surrogates
  // included, is not printable.
  return character == ' ' || category < QChar::Separator_Space ||
         category > QChar::Other_NotAssigned;
}

std::optional<qint64> read_integer(QStringView text) {
  const QString trimmed = strip(text);
  QString ascii;
  bool after_digit = false;
  for (const uint character : trimmed.toUcs4()) {
    if (QChar::category(character) == QChar::Number_DecimalDigit) {
      ascii += QChar('0' + QChar::digitValue(character));
      after_digit = true;
    } else if (character == '_' && after_digit) {  // 1_000, but neither _1 nor 1__0
      after_digit = false;
    } else if ((character == '+' || character == '-') && ascii.isEmpty()) {
      ascii += QChar(character);
    } else {
      return std::nullopt;
    }
  }
  bool fits = false;
  const qint64 value = ascii.toLongLong(&fits);
  // The last character must be a digit, which refuses an empty text, a lone sign and 1_. Numbers
  // beyond 64 bits fail by `fits`.
  if (!fits || !after_digit) return std::nullopt;
  return value;
}

QString float_text(double number) {
  if (std::isnan(number)) return "nan";
  const double size = std::abs(number);
  // The limits at which Python's repr() changes its form: 0.0001 and 1000000000000000.0 are plain,
  // 1e-05 and 1e+16 are not. Infinity takes the second form, which writes inf.
  const bool plain = size == 0 || (size >= 1e-4 && size < 1e16);
  // Within these limits the shortest form of a double has at most 17 significant digits, so 32
  // places are enough.
  char digits[32];  // QString::number() drops the sign of -0.0
  const char* end = std::to_chars(digits, std::end(digits), number,
                                  plain ? std::chars_format::fixed : std::chars_format::scientific)
                        .ptr;
  const QString text = QString::fromLatin1(digits, end - digits);
  return plain && !text.contains('.') ? text + ".0" : text;
}

bool is_lower(QStringView text) {
  return all_cased(text, QChar::Letter_Lowercase, QChar::Letter_Uppercase);
}

bool is_upper(QStringView text) {
  return all_cased(text, QChar::Letter_Uppercase, QChar::Letter_Lowercase);
}

qsizetype character_count(QStringView text) {
  // Every character outside the first plane has exactly one low surrogate.
  return text.size() -
         std::count_if(text.begin(), text.end(), [](QChar unit) { return unit.isLowSurrogate(); });
}

QString first_characters(QStringView text, qsizetype count) {
  // Counts down characters but moves in units: two characters of an "a", an emoji and a "b" end at
  // unit 3. A count beyond the text gives all of it, a negative one nothing.
  qsizetype end = 0;
  for (; count > 0 && end < text.size(); --count)
    end += text[end].isHighSurrogate() && end + 1 < text.size() ? 2 : 1;
  return text.first(end).toString();
}

QStringList characters(QStringView text) {
  QStringList all;
  for (const char32_t character : text.toUcs4())
    all += QStringView(QChar::fromUcs4(character)).toString();
  return all;
}
