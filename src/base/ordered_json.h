#pragma once

#include <QHash>
#include <QList>
#include <QString>
#include <type_traits>
#include <variant>

#include "base/result.h"

class Json;
struct JsonMember;
using JsonArray = QList<Json>;

// The members of a JSON object in the order in which they came. Two objects are equal when they
// have the same members in the same order.
class JsonObject {
 public:
  JsonObject() = default;
  JsonObject(std::initializer_list<JsonMember> members);

  bool contains(const QString& key) const { return place_of(key) >= 0; }
  // Null when there is no such member. Const, so that nobody assigns to the copy.
  const Json operator[](const QString& key) const;
  // A new member goes to the end; one that was there keeps its place.
  void set(const QString& key, const Json& value);
  void remove(const QString& key);

  qsizetype size() const { return members_.size(); }
  bool isEmpty() const { return members_.isEmpty(); }
  QList<JsonMember>::const_iterator begin() const { return members_.begin(); }
  QList<JsonMember>::const_iterator end() const { return members_.end(); }
  bool operator==(const JsonObject& other) const;

 private:
  qsizetype place_of(const QString& key) const;
  void add_places();

  QList<JsonMember> members_;
  QHash<QString, qsizetype> places_;  // of the members, once there are many
};

// Any JSON value, cheap to copy. Looking into a value that is no array or object gives null, so an
// answer from outside can be read without a test at each step:
//   const int line = answer["body"]["line"].to_integer(1);
//   for (const Json& frame : answer["body"]["stackFrames"]) ...
class Json {
 public:
  enum class Type { Null, Bool, Integer, Double, String, Array, Object };

  // Not inline, or GCC takes the unused members of the variant for uninitialized ones.
  Json();
  Json(const Json& other);
  Json(Json&& other) noexcept;
  Json& operator=(const Json& other);
  Json& operator=(Json&& other) noexcept;
  ~Json();

  template <typename Number>
  requires std::is_arithmetic_v<Number> Json(Number number) : content_(Stored<Number>(number)) {}
  Json(const QString& text) : content_(text) {}
  Json(const char* text) : content_(QString::fromUtf8(text)) {}
  Json(const JsonArray& array) : content_(array) {}
  Json(const JsonObject& object) : content_(object) {}

  Type type() const { return Type(content_.index()); }
  bool is_null() const { return type() == Type::Null; }

  // These give `other` when the value is of another type. A double without a fraction is also an
  // integer, and every integer a double.
  bool to_bool(bool other = false) const { return value_or(other); }
  qint64 to_integer(qint64 other = 0) const;
  double to_double(double other = 0) const;
  QString to_string(const QString& other = {}) const { return value_or(other); }
  JsonArray to_array() const { return value_or(JsonArray()); }
  JsonObject to_object() const { return value_or(JsonObject()); }

  const Json operator[](const QString& key) const;
  const Json operator[](qsizetype index) const;

  // The elements of an array.
  JsonArray::const_iterator begin() const { return elements().begin(); }
  JsonArray::const_iterator end() const { return elements().end(); }
  qsizetype size() const { return elements().size(); }

  bool operator==(const Json& other) const;

 private:
  template <typename Number>
  using Stored = std::conditional_t<std::is_same_v<Number, bool>, bool,
                                    std::conditional_t<std::is_integral_v<Number>, qint64, double>>;

  template <typename Value>
  Value value_or(const Value& other) const {
    const Value* value = std::get_if<Value>(&content_);
    return value ? *value : other;
  }
  const JsonArray& elements() const;

  // In the order of Type.
  std::variant<std::monostate, bool, qint64, double, QString, JsonArray, JsonObject> content_;
};

struct JsonMember {
  QString key;
  Json value;

  bool operator==(const JsonMember&) const = default;
};

template <typename Items>
JsonArray json_array(const Items& items) {
  return JsonArray(items.begin(), items.end());
}

// Reads one JSON text, strictly by RFC 8259; the error tells line and column. Of members with the
// same key the last value holds, at the place of the first. Integers beyond 64 bits become doubles.
Result<Json> parse_json(QStringView text);
// UTF-8, with or without a byte-order mark.
Result<Json> parse_json(const QByteArray& text);

// Whether a text begins with a JSON value, whatever follows. NaN and the infinities count, too.
bool is_valid_json(QStringView json_str);

// The defaults are those of Python's json.dumps.
struct JsonFormat {
  bool compact = false;    // no blanks behind "," and ":"
  int indent = 0;          // blanks for each level; with 0 everything is on one line
  bool ascii_only = true;  // other characters as \uXXXX
};

// NaN and the infinities, which JSON does not have, are written as null.
QString json_text(const Json& value, const JsonFormat& format = {});
