#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <complex>
#include <concepts>
#include <memory>
#include <optional>
#include <utility>
#include <variant>

// A value that Python source can write as a literal. Copies are cheap, values never change, and
// they are equal where Python's are: True, 1 and 1.0 are the same key.
class PythonValue {
 public:
  enum class Type {
    None,
    Ellipsis,
    Bool,
    Integer,
    Float,
    Complex,
    Text,
    Bytes,
    Tuple,
    List,
    Set,
    Dictionary
  };
  using Entry = std::pair<PythonValue, PythonValue>;

  PythonValue() = default;  // None
  template <std::integral Number>
  PythonValue(Number value)
      : PythonValue(std::same_as<Number, bool> ? Type::Bool : Type::Integer, qint64(value)) {}
  PythonValue(double value) : PythonValue(Type::Float, value) {}
  PythonValue(std::complex<double> value) : PythonValue(Type::Complex, value) {}
  PythonValue(const QString& text) : PythonValue(Type::Text, text) {}
  PythonValue(const char* text) : PythonValue(QString::fromUtf8(text)) {}
  PythonValue(const QByteArray& bytes) : PythonValue(Type::Bytes, bytes) {}

  static PythonValue ellipsis() { return {Type::Ellipsis, std::monostate()}; }
  // An integer of any size from its decimal digits, with "-" before them or nothing.
  static PythonValue integer(const QByteArray& digits);
  static PythonValue list(const QList<PythonValue>& items) { return {Type::List, items}; }
  static PythonValue tuple(const QList<PythonValue>& items) { return {Type::Tuple, items}; }
  // Members and keys must be hashable. They keep their order; of equal keys the first one stays,
  // with the value of the last.
  static PythonValue set(const QList<PythonValue>& members);
  static PythonValue dictionary(const QList<Entry>& entries);

  Type type() const { return type_; }
  bool is_text() const { return type_ == Type::Text; }
  bool is_hashable() const;

  // Nothing when the value is of another type.
  std::optional<QString> to_text() const;
  std::optional<QByteArray> to_bytes() const;
  std::optional<qint64> to_integer() const;  // True is 1; nothing for more than 64 bits
  std::optional<double> to_number() const;   // of an integer or a float
  std::optional<std::complex<double>> to_complex() const;  // of any number

  // The items of a list, tuple or set, or a dictionary's keys; else empty.
  QList<PythonValue> items() const;
  QList<Entry> entries() const;
  // A dictionary's value, as in `settings.find("width")`; a set has None for its members.
  std::optional<PythonValue> find(const PythonValue& key) const;

  // As Python writes the value in source. A set's members come in their own order, because
  // Python's changes from run to run.
  QString repr() const;

  // As Python prints the value: a text without quotes, everything else like repr().
  friend QString printed_form(const PythonValue& value);
  friend bool operator==(const PythonValue& left, const PythonValue& right);
  friend size_t qHash(const PythonValue& value, size_t seed);

 private:
  struct Table;
  using Content = std::variant<std::monostate, qint64, double, std::complex<double>, QString,
                               QByteArray, QList<PythonValue>, std::shared_ptr<const Table>>;

  PythonValue(Type type, const Content& content);
  bool is_number() const { return type_ >= Type::Bool && type_ <= Type::Complex; }
  Content plain_number() const;
  const Table* table() const;

  Type type_ = Type::None;
  Content content_;  // an integer of more than 64 bits as its digits
};
