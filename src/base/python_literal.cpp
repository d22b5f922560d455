/*
 * Parses the text of one Python literal into a PythonValue by recursive descent, without a
 * separate list of tokens. read() treats the whole text as items closed by a line feed;
 * read_value() picks a reader by the first character, and brackets lead back to read_items(). The
 * methods share a place in the text, a bracket depth that decides whether line ends count, and the
 * first error. next() skips to a character without consuming it, and the take() methods consume
 * what they match.
 */
#include "base/python_literal.h"

#include <QRegularExpression>
#include <algorithm>

#include "base/python_text.h"

namespace {

// Python reads and writes no integer with more decimal digits.
constexpr qsizetype longest_integer = 4300;
// Each bracket adds several calls to the C++ stack, so the limit keeps deeply nested input from
// exhausting it.
constexpr int deepest_nesting = 200;

// Gives -1 for a character that is no digit. Callers must still compare with their base, as f
// counts as 15 here.
int digit_value(QChar character) {
  return int(QStringView(u"0123456789abcdef").indexOf(character.toLower()));
}

int base_of(const QString& number) {
  if (number.startsWith("0x")) return 16;
  if (number.startsWith("0o")) return 8;
  return number.startsWith("0b") ? 2 : 10;
}

// Multiplies the number so far by the base and adds the next digit, place by place. For ff in base
// 16, the first f gives 15, stored as "51"; the second turns the 5 into 15 + 5 * 16 = 95, so 5
// carry 9, and the 1 into 9 + 16 = 25, so 5 carry 2, which makes "552", reversed 255.
QByteArray decimal_digits(const QString& digits, int base) {
  QByteArray decimal = "0";  // the last digit first
  for (const QChar digit : digits) {
    int carry = digit_value(digit);
    for (char& place : decimal) {
      carry += (place - '0') * base;
      place = char('0' + carry % 10);
      carry /= 10;
    }
    for (; carry > 0; carry /= 10) decimal += char('0' + carry % 10);
    // The work grows with the square of the length; one digit too many is enough for
    // read_unsigned() to refuse the number.
    if (decimal.size() > longest_integer) break;
  }
  std::reverse(decimal.begin(), decimal.end());
  return decimal;
}

// After the first error the reader stands at the end of the text, where every loop stops.
class LiteralReader {
 public:
  explicit LiteralReader(QStringView text) : text_(with_line_feeds(text.toString())) {
    // The final line feed closes the outermost items and guarantees that a character follows every
    // backslash and that every comment has an end.
    if (!text_.endsWith('\n')) text_ += '\n';
  }
  Result<PythonValue> read();

 private:
  struct Items {
    QList<PythonValue> items;
    QList<PythonValue> values;  // what follows a colon
    bool ends_with_comma = false;
  };

  PythonValue read_value();
  PythonValue read_brackets(QChar open);
  PythonValue read_braces(const Items& read);
  Items read_items(QChar close);
  PythonValue read_word(const QString& word);
  PythonValue read_number();
  PythonValue read_unsigned(bool negative);
  PythonValue read_strings(QString opening);
  void read_string(const QString& opening, QString& content);
  void read_escape(bool bytes, QString& content);

  QChar next();
  bool take(QChar character);
  QString take(const QRegularExpression& token);
  QString take_opening();
  PythonValue fail();
  PythonValue fail(const UiText& reason);

  QString text_;
  qsizetype place_ = 0;
  qsizetype start_ = 0;  // of the word, number or sign that is being read
  int depth_ = 0;
  std::optional<Error> error_;
};

// A comma makes the tuple, not the brackets: (1) is 1, (1,) is a tuple, and () is an empty one.
PythonValue one_or_tuple(const QList<PythonValue>& items, bool ends_with_comma) {
  return items.size() == 1 && !ends_with_comma ? items.first() : PythonValue::tuple(items);
}

Result<PythonValue> LiteralReader::read() {
  // next() returns a null character for the end of the text, so a null within the text would pass
  // for the end.
  if (text_.contains(QChar(0)) || !text_.isValidUtf16())
    return Error{ui_text("The text holds invalid characters", "文本含有无效字符")};
  depth_ = 1;  // empty lines and comments may stand before the value, and below after it
  next();
  depth_ = 0;
  // At depth 0 the line feed is a closing character like a bracket, so a bare 1, 2 becomes a
  // tuple.
  const Items read = read_items('\n');
  if (read.items.isEmpty()) fail();
  depth_ = 1;
  if (!next().isNull()) fail();
  if (error_) return *error_;
  return one_or_tuple(read.items, read.ends_with_comma);
}

PythonValue LiteralReader::read_value() {
  static const QRegularExpression word("\\G(?:[A-Za-z_]\\w*|\\.\\.\\.)");
  const QChar first = next();
  if (first == '(' || first == '[' || first == '{') return read_brackets(first);
  // This must come before the word: the b of b'x' would otherwise be read as a name.
  if (const QString opening = take_opening(); !opening.isEmpty()) return read_strings(opening);
  if (const QString name = take(word); !name.isEmpty()) return read_word(name);
  return read_number();
}

PythonValue LiteralReader::read_brackets(QChar open) {
  if (depth_ == deepest_nesting)
    return fail(ui_text("Too many brackets inside each other", "括号嵌套过深"));
  ++depth_;
  ++place_;
  const Items read = read_items(open == '(' ? ')' : open == '[' ? ']' : '}');
  --depth_;
  if (open == '(') return one_or_tuple(read.items, read.ends_with_comma);
  return open == '[' ? PythonValue::list(read.items) : read_braces(read);
}

PythonValue LiteralReader::read_braces(const Items& read) {
  // Checked before the table is built, since its hashing relies on it. Values may be of any type.
  if (!std::all_of(read.items.begin(), read.items.end(), std::mem_fn(&PythonValue::is_hashable)))
    return fail(ui_text("A list, set or dictionary can't be a key or a member of a set",
                        "列表、集合或字典不能作为键或集合成员"));
  if (read.values.isEmpty() && !read.items.isEmpty()) return PythonValue::set(read.items);
  // Each item takes at most one value, so equal counts mean that every key has one; {1: 2, 3}
  // fails here. Empty braces have zero of both and become a dictionary.
  if (read.values.size() != read.items.size()) return fail();
  QList<PythonValue::Entry> entries;
  for (qsizetype i = 0; i < read.items.size(); ++i) entries += {read.items[i], read.values[i]};
  return PythonValue::dictionary(entries);
}

LiteralReader::Items LiteralReader::read_items(QChar close) {
  Items read;
  // The test after each comma allows a trailing one. After an error next() returns null and no
  // take() succeeds, so the loop ends.
  while (next() != close) {
    read.items += read_value();
    if (close == '}' && take(':')) read.values += read_value();
    read.ends_with_comma = take(',');
    if (!read.ends_with_comma) break;
  }
  if (!take(close)) fail();
  return read;
}

PythonValue LiteralReader::read_word(const QString& word) {
  if (word == "None") return {};
  if (word == "True" || word == "False") return word == "True";
  if (word == "...") return PythonValue::ellipsis();
  // repr() writes an empty set this way, because {} is a dictionary.
  if (word == "set" && take('(') && take(')')) return PythonValue::set({});
  return fail();
}

// Python also takes a sign before brackets, -(1), which nothing writes.
PythonValue LiteralReader::read_number() {
  const bool negative = take('-');
  if (!negative) take('+');
  const PythonValue real = read_unsigned(negative);
  const QChar sign = next();
  // Only a real number may begin a sum: 1+2j is read whole, while 2j+1 stops at the plus and is
  // refused by read_items().
  if ((sign != '+' && sign != '-') || real.type() == PythonValue::Type::Complex) return real;
  ++place_;
  const PythonValue imaginary = read_unsigned(false);
  if (imaginary.type() != PythonValue::Type::Complex) return fail();
  return sign == '+' ? *real.to_complex() + *imaginary.to_complex()
                     : *real.to_complex() - *imaginary.to_complex();
}

PythonValue LiteralReader::read_unsigned(bool negative) {
  // D stands for a run of digits with single underscores between them. The possessive ++ and *+
  // never give digits back, so a long number causes no backtracking through them.
  static const QRegularExpression number(
      QString("\\G(?:0[xX](?:_?[0-9a-fA-F])++|0[oO](?:_?[0-7])++|0[bB](?:_?[01])++|"
              "(?:D(?:\\.D?)?|\\.D)(?:[eE][+-]?D)?[jJ]?)")
          .replace("D", "(?:[0-9](?:_?[0-9])*+)"));
  next();
  const QString digits = take(number).remove('_').toLower();
  if (digits.isEmpty()) return fail();
  const double sign = negative ? -1 : 1;
  const int base = base_of(digits);
  // The base is tested here and below because e is a digit in 0x1e but an exponent in 1e5.
  // Multiplying zero by the sign keeps the real part of -2j at -0.0, as in Python.
  if (base == 10 && digits.endsWith('j'))
    return std::complex<double>(sign * 0, sign * digits.chopped(1).toDouble());
  if (base == 10 && (digits.contains('.') || digits.contains('e'))) return sign * digits.toDouble();
  // 007 is refused and 00 is zero. 07.5 and 07j have already returned above.
  if (base == 10 && digits.startsWith('0') && digits.count('0') < digits.size()) return fail();
  const QByteArray decimal =
      base == 10 ? digits.toLatin1() : decimal_digits(digits.sliced(2), base);
  if (decimal.size() > longest_integer)
    return fail(ui_text("The number has too many digits", "数字位数过多"));
  return PythonValue::integer(negative ? '-' + decimal : decimal);
}

PythonValue LiteralReader::read_strings(QString opening) {
  const bool bytes = opening.contains('b', Qt::CaseInsensitive);
  QString content;
  // Neighbouring strings join, so 'a' "b" gives ab, each part with its own prefix; text and bytes
  // can't be mixed.
  for (; !opening.isEmpty(); next(), opening = take_opening()) {
    if (opening.contains('b', Qt::CaseInsensitive) != bytes) return fail();
    read_string(opening, content);
  }
  return bytes ? PythonValue(content.toLatin1()) : PythonValue(content);
}

void LiteralReader::read_string(const QString& opening, QString& content) {
  // For rb''' the last character is a quote and its first occurrence is at 2, which leaves the
  // three quotes.
  const QString quotes = opening.sliced(opening.indexOf(opening.back()));
  const bool raw = opening.contains('r', Qt::CaseInsensitive);
  const bool bytes = opening.contains('b', Qt::CaseInsensitive);
  const qsizetype first = place_;
  while (!QStringView(text_).sliced(place_).startsWith(quotes)) {
    if (place_ == text_.size() || (text_[place_] == '\n' && quotes.size() == 1)) {
      fail(ui_text("The text has no closing quote", "文本缺少结束引号"));
      return;
    }
    if (text_[place_] == '\\' && !raw) {
      read_escape(bytes, content);
    } else {
      if (text_[place_] == '\\') content += text_[place_++];  // it also keeps a quote from closing
      content += text_[place_++];
    }
  }
  // Looks at the source and not at the content, where \xff has rightly become a character above
  // 0x7f.
  if (bytes && std::any_of(text_.cbegin() + first, text_.cbegin() + place_,
                           [](QChar character) { return character > QChar(0x7f); }))
    fail();
  else
    place_ += quotes.size();
}

// \N{...} is refused: Qt has no table of the characters' names.
void LiteralReader::read_escape(bool bytes, QString& content) {
  static constexpr QStringView letters = u"\\'\"abfnrtv";
  static constexpr QStringView meanings = u"\\'\"\a\b\f\n\r\t\v";
  const QChar kind = text_[++place_];
  const bool octal = kind >= '0' && kind <= '7';
  const int base = octal ? 8 : 16;
  const qsizetype hex = QStringView(bytes ? u"x" : u"xuU").indexOf(kind);  // 2, 4 and 8 digits
  const int longest = octal ? 3 : hex < 0 ? 0 : 2 << hex;
  if (longest == 0) {
    const qsizetype letter = letters.indexOf(kind);
    if (letter >= 0) content += meanings[letter];
    // A backslash before a line end vanishes with it. After an unknown escape the place stays, and
    // read_string() adds the character itself.
    if (letter >= 0 || kind == '\n')
      ++place_;
    else
      content += '\\';  // an unknown escape stays as it is
    if (kind == 'N' && !bytes) fail();
    return;
  }
  // An octal escape has no letter to skip: its first digit already counts.
  if (!octal) ++place_;
  uint code = 0;
  int count = 0;
  for (; count < longest; ++count, ++place_) {
    const int digit = digit_value(text_[place_]);
    if (digit < 0 || digit >= base) break;
    code = code * base + digit;
  }
  // Octal escapes may be short, hexadecimal ones may not. Eight hexadecimal digits just fit into
  // 32 bits, so `code` can't overflow before this test.
  if (code > QChar::LastValidCodePoint || (!octal && count < longest))
    fail();
  else
    content.append(QChar::fromUcs4(bytes ? code & 0xff : code));
}

// The next character that counts; nothing at the end. Inside brackets line ends are blanks.
QChar LiteralReader::next() {
  for (; place_ < text_.size(); ++place_) {
    const QChar character = text_[place_];
    if (character == '#') {
      // Stops one short, so that the loop's own step lands on the line feed and the depth decides
      // about it.
      place_ = text_.indexOf('\n', place_) - 1;
    } else if (character == '\\' && text_[place_ + 1] == '\n') {
      ++place_;
    } else if (character != ' ' && character != '\t' && character != '\f' &&
               (character != '\n' || depth_ == 0)) {
      start_ = place_;
      return character;
    }
  }
  return {};
}

bool LiteralReader::take(QChar character) {
  if (next() != character) return false;
  ++place_;
  return true;
}

QString LiteralReader::take(const QRegularExpression& token) {
  // Without the option each call would check the whole rest of the text again.
  const auto unchecked = QRegularExpression::DontCheckSubjectStringMatchOption;
  const QString found =
      token.match(text_, place_, QRegularExpression::NormalMatch, unchecked).captured();
  place_ += found.size();
  return found;
}

// The prefix and the quotes of a string. f-strings are left out: they hold code.
QString LiteralReader::take_opening() {
  // Three quotes must be tried before one, or ''' would read as an empty string and a new opening.
  static const QRegularExpression opening("\\G(?i:r|u|b|br|rb)?(?:'''|\"\"\"|'|\")");
  return take(opening);
}

PythonValue LiteralReader::fail() {
  // The place is counted from 1 in characters, not UTF-16 units, so an emoji before it counts
  // once.
  const QString place = QString::number(character_count(text_.first(start_)) + 1);
  return fail(
      ui_text("No Python value at character %1", "第 %1 个字符处不是 Python 值").arg(place));
}

PythonValue LiteralReader::fail(const UiText& reason) {
  // Later errors merely follow from the first, which is the one to report.
  if (!error_) error_ = Error{reason};
  place_ = text_.size();
  return {};
}

}  // namespace

Result<PythonValue> parse_python_literal(QStringView text) { return LiteralReader(text).read(); }
