/*
 * Holds a Python value as a type and a content, and gives it Python's printed form, equality and
 * hashing. Sets and dictionaries share a Table that keeps the order of insertion and finds keys by
 * hash. The table depends on operator== and qHash() agreeing: values that compare equal must hash
 * alike, across number types too. repr() calls itself for nested values.
 */
#include "base/python_value.h"

#include <QHash>
#include <algorithm>
#include <cmath>

#include "base/python_text.h"

// The entries of a dictionary or, with None as every value, of a set.
struct PythonValue::Table {
  QList<Entry> entries;
  // Maps a key to its index in `entries`. Entries are never removed, so an index stays valid.
  QHash<PythonValue, qsizetype> places;

  void add(const PythonValue& key, const PythonValue& value) {
    Q_ASSERT(key.is_hashable());
    // A new key gets the size of the list, which is the index it is about to have.
    const qsizetype place = places.value(key, entries.size());
    if (place < entries.size()) {
      // A repeated key keeps its first form and place but takes the last value: {1: 'a', True:
      // 'b'} becomes {1: 'b'}.
      entries[place].second = value;
    } else {
      places.insert(key, place);
      entries += {key, value};
    }
  }
};

namespace {

QString complex_text(std::complex<double> value) {
  const auto part = [](double number) {
    const QString text = float_text(number);
    return text.endsWith(".0") ? text.chopped(2) : text;
  };
  const QString imaginary = part(value.imag()) + 'j';
  // A real part of zero is left out, but not a negative zero: 0+2j prints as 2j and the negation
  // of 2j as (-0-2j).
  if (value.real() == 0 && !std::signbit(value.real())) return imaginary;
  // A negative part brings its own minus, so a sign is needed only for the others.
  const QString sign = std::signbit(value.imag()) ? "" : "+";
  return '(' + part(value.real()) + sign + imaginary + ')';
}

QString escaped(char32_t character) {
  switch (character) {
    case '\t':
      return "\\t";
    case '\n':
      return "\\n";
    case '\r':
      return "\\r";
  }
  const int width = character <= 0xff ? 2 : character <= 0xffff ? 4 : 8;
  const char kind = width == 2 ? 'x' : width == 4 ? 'u' : 'U';
  return QString("\\%1%2").arg(QChar(kind)).arg(uint(character), width, 16, QChar('0'));
}

// The text between quotes; `last_plain` is the last character that may stand for itself.
QString quoted(QStringView text, char32_t last_plain) {
  // Double quotes serve only when they avoid a backslash: it's takes them, while a text with both
  // kinds takes single ones and escapes those inside.
  const QChar quote = text.contains('\'') && !text.contains('"') ? '"' : '\'';
  QString result = quote;
  for (qsizetype i = 0; i < text.size(); ++i) {
    char32_t character = text[i].unicode();
    // Not toUcs4(), which loses a surrogate without its other half.
    if (text[i].isHighSurrogate() && i + 1 < text.size() && text[i + 1].isLowSurrogate())
      character = QChar::surrogateToUcs4(text[i], text[i + 1]);
    // The pair has been read as one character, so its second half is skipped. A lone surrogate is
    // not printable and ends up escaped.
    if (character > 0xffff) ++i;
    if (character == '\\' || character == quote.unicode()) result += '\\';
    if (character <= last_plain && is_printable(character))
      result += QChar::fromUcs4(character);
    else
      result += escaped(character);
  }
  return result + quote;
}

QString joined(const QList<PythonValue>& items) {
  QStringList texts;
  for (const PythonValue& item : items) texts += item.repr();
  return texts.join(", ");
}

QString dictionary_text(const QList<PythonValue::Entry>& entries) {
  QStringList texts;
  for (const auto& [key, value] : entries) texts += key.repr() + ": " + value.repr();
  return '{' + texts.join(", ") + '}';
}

template <typename Value, typename Content>
std::optional<Value> held(const Content& content) {
  // Asks for the exact type of the content and converts nothing; another type gives no value.
  const Value* value = std::get_if<Value>(&content);
  return value ? std::optional(*value) : std::nullopt;
}

}  // namespace

// Not in the header: there GCC warns, wrongly, that a content of another type is not initialised.
PythonValue::PythonValue(Type type, const Content& content) : type_(type), content_(content) {}

PythonValue PythonValue::integer(const QByteArray& digits) {
  bool fits = false;
  const qint64 value = digits.toLongLong(&fits);
  // 9223372036854775807 still fits and is held as a number; 9223372036854775808 is held as its
  // digits. Such large numbers are compared digit by digit, so callers must pass them without
  // leading zeros.
  return {Type::Integer, fits ? Content(value) : Content(digits)};
}

PythonValue PythonValue::set(const QList<PythonValue>& members) {
  const auto table = std::make_shared<Table>();
  // Equal members merge, as in a dictionary, since each is a key with the value None.
  for (const PythonValue& member : members) table->add(member, {});
  return {Type::Set, table};
}

PythonValue PythonValue::dictionary(const QList<Entry>& entries) {
  const auto table = std::make_shared<Table>();
  for (const auto& [key, value] : entries) table->add(key, value);
  return {Type::Dictionary, table};
}

bool PythonValue::is_hashable() const {
  // Relies on the order of Type: what stands before Tuple can be hashed, what stands after it
  // can't. A tuple depends on its members, so (1, [2]) can't be a key.
  if (type_ != Type::Tuple) return type_ < Type::Tuple;
  const QList<PythonValue> all = items();
  return std::all_of(all.begin(), all.end(), std::mem_fn(&PythonValue::is_hashable));
}

std::optional<QString> PythonValue::to_text() const { return held<QString>(content_); }

std::optional<QByteArray> PythonValue::to_bytes() const {
  // The type must be tested as well, because a large integer also holds a QByteArray.
  return type_ == Type::Bytes ? held<QByteArray>(content_) : std::nullopt;
}

std::optional<qint64> PythonValue::to_integer() const { return held<qint64>(content_); }

std::optional<double> PythonValue::to_number() const {
  if (!is_number() || type_ == Type::Complex) return {};
  // An integer beyond 2^53 may lose its last digits here; to_integer() is exact but gives nothing
  // beyond 64 bits.
  return to_complex()->real();
}

std::optional<std::complex<double>> PythonValue::to_complex() const {
  if (!is_number()) return {};
  if (const auto* value = std::get_if<qint64>(&content_)) return double(*value);
  if (const auto* value = std::get_if<double>(&content_)) return *value;
  // Among numbers, a QByteArray holds the digits of a large integer.
  if (const auto* digits = std::get_if<QByteArray>(&content_)) return digits->toDouble();
  return held<std::complex<double>>(content_);
}

QList<PythonValue> PythonValue::items() const {
  if (const auto* items = std::get_if<QList<PythonValue>>(&content_)) return *items;
  // A dictionary gives its keys and a set its members; a value without contents gives an empty
  // list.
  QList<PythonValue> keys;
  for (const Entry& entry : entries()) keys += entry.first;
  return keys;
}

QList<PythonValue::Entry> PythonValue::entries() const {
  return table() ? table()->entries : QList<Entry>();
}

std::optional<PythonValue> PythonValue::find(const PythonValue& key) const {
  // The result is empty both for a missing key and for a value that has no table.
  const qsizetype place = table() ? table()->places.value(key, -1) : -1;
  return place < 0 ? std::nullopt : std::optional(table()->entries[place].second);
}

const PythonValue::Table* PythonValue::table() const {
  const auto* table = std::get_if<std::shared_ptr<const Table>>(&content_);
  return table ? table->get() : nullptr;
}

QString PythonValue::repr() const {
  switch (type_) {
    case Type::None:
      return "None";
    case Type::Ellipsis:
      return "Ellipsis";
    case Type::Bool:
      return to_integer() == 1 ? "True" : "False";
    case Type::Integer:
      return to_integer() ? QString::number(*to_integer()) : std::get<QByteArray>(content_);
    case Type::Float:
      return float_text(*to_number());
    case Type::Complex:
      return complex_text(*to_complex());
    case Type::Text:
      return quoted(*to_text(), QChar::LastValidCodePoint);
    case Type::Bytes:
      return 'b' + quoted(QString::fromLatin1(*to_bytes()), 0x7f);
    case Type::Tuple:
      // Without the comma a tuple of one would read back as its member.
      return '(' + joined(items()) + (items().size() == 1 ? ",)" : ")");
    case Type::List:
      return '[' + joined(items()) + ']';
    case Type::Set:
      // Empty braces would read back as a dictionary.
      return entries().isEmpty() ? "set()" : '{' + joined(items()) + '}';
    case Type::Dictionary:
      return dictionary_text(entries());
  }
  return {};
}

QString printed_form(const PythonValue& value) {
  // Text stands bare only by itself; inside a list repr() puts it in quotes.
  return value.is_text() ? *value.to_text() : value.repr();
}

// The same content for equal numbers: True, 1, 1.0 and 1+0j are one key.
PythonValue::Content PythonValue::plain_number() const {
  if (type_ <= Type::Integer) return content_;
  const std::complex<double> value = *to_complex();
  // Fractions, infinities, NaN and numbers with an imaginary part equal no integer, so they are
  // compared as complex numbers.
  if (value.imag() != 0 || !std::isfinite(value.real()) || std::trunc(value.real()) != value.real())
    return value;
  // 1.0 becomes the digits 1 and then the integer 1. Negative zero gives -0, which reads as 0.
  return integer(QByteArray::number(value.real(), 'f', 0)).content_;
}

bool operator==(const PythonValue& left, const PythonValue& right) {
  // Comes before the comparison of types, which would tell 1 from 1.0.
  if (left.is_number() && right.is_number()) return left.plain_number() == right.plain_number();
  if (left.type_ != right.type_) return false;
  if (!left.table()) return left.content_ == right.content_;
  const QList<PythonValue::Entry> entries = left.entries();
  // Order does not matter: keys are distinct within a table, so equal sizes and every entry of one
  // found in the other suffice. A missing key gives an empty result, which equals no value.
  return entries.size() == right.entries().size() &&
         std::all_of(entries.begin(), entries.end(), [&right](const PythonValue::Entry& entry) {
           return right.find(entry.first) == entry.second;
         });
}

size_t qHash(const PythonValue& value, size_t seed) {
  // The real part is the same for True, 1 and 1.0. That 1+2j shares it costs only a collision,
  // which operator== settles.
  if (const auto number = value.to_complex()) return qHash(number->real(), seed);
  if (const auto text = value.to_text()) return qHash(*text, seed);
  if (const auto bytes = value.to_bytes()) return qHash(*bytes, seed);
  // Each hash is the seed of the next, so (1, 2) and (2, 1) generally differ. A value without
  // items, such as None, gives the seed itself.
  for (const PythonValue& item : value.items()) seed = qHash(item, seed);
  return seed;
}
