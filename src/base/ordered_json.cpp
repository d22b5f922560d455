/*
 * Keeps JSON values in memory, reads them from text and writes them back. An object holds its
 * members in a list and, from 16 on, also a table from key to position, which has to follow when
 * the list changes. Reading goes down from parse() to a reader chosen by the next character; they
 * share one position, and a false passes up through all of them, so that parse() can tell the
 * place. is_valid_json() enters the same parser below the step that skips blanks. Writing walks
 * the tree and appends to one string.
 */
#include "base/ordered_json.h"

#include <algorithm>
#include <cmath>

#include "base/files.h"
#include "base/python_text.h"

// Goes through set(), so a repeated key keeps its first place and takes the last value: a=1, b=2,
// a=3 becomes a=3, b=2.
JsonObject::JsonObject(std::initializer_list<JsonMember> members) {
  for (const auto& [key, value] : members) set(key, value);
}

const Json JsonObject::operator[](const QString& key) const {
  const qsizetype place = place_of(key);
  return place < 0 ? Json() : members_[place].value;
}

void JsonObject::set(const QString& key, const Json& value) {
  if (const qsizetype place = place_of(key); place >= 0) {
    members_[place].value = value;
    return;
  }
  members_.append({key, value});
  add_places();
}

void JsonObject::remove(const QString& key) {
  const qsizetype place = place_of(key);
  if (place < 0) return;
  members_.remove(place);
  // The members behind the removed one have moved up, so their positions in the table are out of
  // date and it is built anew. With 15 members left it stays empty, and place_of() searches the
  // list again.
  places_.clear();
  add_places();
}

void JsonObject::add_places() {
  constexpr qsizetype many = 16;  // fewer are found as fast without a table, which takes memory
  if (size() < many) return;
  // The keys differ, so the size of the table is also the first position it lacks. The 16th member
  // finds it empty and enters all 16; the 17th enters only itself.
  for (qsizetype place = places_.size(); place < size(); ++place)
    places_.insert(members_[place].key, place);
}

bool JsonObject::operator==(const JsonObject& other) const { return members_ == other.members_; }

qsizetype JsonObject::place_of(const QString& key) const {
  // An empty table means that there are few members, not that the key is missing.
  if (!places_.isEmpty()) return places_.value(key, -1);
  const auto found =
      std::find_if(begin(), end(), [&key](const JsonMember& member) { return member.key == key; });
  return found == end() ? -1 : found - begin();
}

Json::Json() = default;
Json::Json(const Json& other) = default;
Json::Json(Json&& other) noexcept = default;
Json& Json::operator=(const Json& other) = default;
Json& Json::operator=(Json&& other) noexcept = default;
Json::~Json() = default;

// Not in the class, where newer lists would need it to find out whether they have their own.
bool Json::operator==(const Json& other) const { return content_ == other.content_; }

qint64 Json::to_integer(qint64 other) const {
  // 3.0 gives 3, while 3.5 gives `other`. NaN fails the first test, as it equals nothing; infinity
  // passes that one and fails the second, which also keeps the conversion within 64 bits. The
  // bound itself is left out on both sides, so -2^63 as a double gives `other`, too.
  if (const double* value = std::get_if<double>(&content_))
    return std::trunc(*value) == *value && std::abs(*value) < 0x1p63 ? qint64(*value) : other;
  return value_or(other);
}

double Json::to_double(double other) const {
  const qint64* value = std::get_if<qint64>(&content_);
  return value ? double(*value) : value_or(other);
}

const Json Json::operator[](const QString& key) const {
  const JsonObject* object = std::get_if<JsonObject>(&content_);
  return object ? (*object)[key] : Json();
}

// An index outside the array gives null. A negative one is outside, too, and does not count from
// the end.
const Json Json::operator[](qsizetype index) const { return elements().value(index); }

const JsonArray& Json::elements() const {
  // Static, because a reference to it is returned, and begin() and end() must belong to the same
  // list.
  static const JsonArray none;
  const JsonArray* array = std::get_if<JsonArray>(&content_);
  return array ? *array : none;
}

namespace {

// Each read_...() stands at the first character of what it reads and leaves position_ behind it,
// or returns false with position_ at the fault.
class JsonParser {
 public:
  explicit JsonParser(QStringView text) : text_(text) {}

  Result<Json> parse() {
    Json value;
    // A value with something behind it is an error as well; the position then stands at the first
    // character too many.
    if (read_value(value, 0) && position_ == text_.size()) return value;
    const QStringView before = text_.first(position_);
    const QString line = QString::number(before.count('\n') + 1);
    const QString column = QString::number(position_ - before.lastIndexOf('\n'));
    return Error{ui_text("The JSON text is not valid at line %1, column %2.",
                         "JSON 文本在第 %1 行第 %2 列有错误。")
                     .arg(line, column)};
  }

  // Reads numbers that JSON does not have, too.
  bool begins_with_value() {
    accepts_infinity_ = true;
    Json value;
    // Blanks in front are not skipped, so a text that begins with one does not count.
    return read_bare_value(value, 0);
  }

 private:
  // The blanks on both sides belong to the value.
  bool read_value(Json& value, int depth) {
    skip_blanks();
    if (!read_bare_value(value, depth)) return false;
    skip_blanks();
    return true;
  }

  // The first character decides alone. What begins no other kind goes to read_number(), which also
  // turns down the end of the text.
  bool read_bare_value(Json& value, int depth) {
    switch (next()) {
      case '{':
        return read_object(value, depth);
      case '[':
        return read_array(value, depth);
      case '"': {
        QString text;
        if (!read_string(text)) return false;
        value = text;
        return true;
      }
      case 't':
        return read_word(u"true", true, value);
      case 'f':
        return read_word(u"false", false, value);
      case 'n':
        return read_word(u"null", {}, value);
      default:
        return read_number(value);
    }
  }

  bool read_object(Json& value, int depth) {
    JsonObject object;
    const bool complete = read_items('}', depth, [&] {
      QString key;
      Json member;
      skip_blanks();
      // read_string() steps over its first character without a look, so the quote has to be tested
      // before.
      if (next() != '"' || !read_string(key)) return false;
      skip_blanks();
      if (!skip(':') || !read_value(member, depth + 1)) return false;
      object.set(key, member);
      return true;
    });
    value = object;
    return complete;
  }

  bool read_array(Json& value, int depth) {
    JsonArray array;
    // Each element is read in its place in the array. The reference holds, since nothing else is
    // appended until the element is complete.
    const bool complete =
        read_items(']', depth, [&] { return read_value(array.emplace_back(), depth + 1); });
    value = array;
    return complete;
  }

  // The items have to take the blanks around them, since a comma or the closing bracket is
  // expected directly behind each.
  template <typename ReadItem>
  bool read_items(char16_t close, int depth, ReadItem read_item) {
    constexpr int deepest = 500;  // a text of brackets alone must not use up the stack
    // The outermost brackets have depth 0, so 500 levels are read and the 501st fails.
    if (depth == deepest) return false;
    ++position_;
    skip_blanks();
    // Only here may the closing bracket come without an item before it: in "[1,]" the comma calls
    // for another item, and reading that fails.
    if (skip(close)) return true;
    do {
      if (!read_item()) return false;
    } while (skip(','));
    return skip(close);
  }

  bool read_string(QString& text) {
    ++position_;
    while (!skip('"')) {
      const qsizetype start = position_;
      while (next() >= ' ' && next() != '"' && next() != '\\') ++position_;
      text += text_.sliced(start, position_ - start);
      // The run before ended at a quote, a backslash, a control character or the end of the text.
      // The last two are errors; a quote is left for the loop to skip.
      if (next() == '\\' ? !read_escape(text) : next() != '"') return false;
    }
    return true;
  }

  bool read_escape(QString& text) {
    ++position_;
    if (skip('u')) return read_code(text);
    constexpr QStringView names = u"\"\\/bfnrt";
    constexpr QStringView meanings = u"\"\\/\b\f\n\r\t";
    // Both lists have the same order: "n" is at index 5 of the names, and so is the line feed
    // among the meanings.
    const qsizetype index = names.indexOf(QChar(next()));
    if (index < 0) return false;
    text += meanings[index];
    ++position_;
    return true;
  }

  // Half a surrogate pair is kept as it is; the other half follows in an escape of its own.
  bool read_code(QString& text) {
    char16_t code = 0;
    for (int i = 0; i < 4; ++i, ++position_) {
      const qsizetype digit = QStringView(u"0123456789abcdef").indexOf(QChar(next()).toLower());
      if (digit < 0) return false;
      // Four digits fill the 16 bits exactly: 00e9 becomes 14 * 16 + 9 = 233.
      code = code * 16 + digit;
    }
    text += QChar(code);
    return true;
  }

  bool read_word(QStringView word, const Json& meaning, Json& value) {
    // What follows the word is not looked at. With "truex" it is parse() that fails, at the "x",
    // while is_valid_json() accepts it.
    if (!text_.sliced(position_).startsWith(word)) return false;
    position_ += word.size();
    value = meaning;
    return true;
  }

  bool read_number(Json& value) {
    // These must come before the sign is skipped, or "-Infinity" would fail for want of digits.
    // They are stored as null.
    for (const QStringView word : {u"NaN", u"Infinity", u"-Infinity"})
      if (accepts_infinity_ && read_word(word, {}, value)) return true;
    const qsizetype start = position_;
    skip('-');
    // A leading zero ends the integer part: of "012" only the 0 is read.
    if (!skip('0') && !skip_digits()) return false;
    const qsizetype integer_end = position_;
    // A point or an "e" without digits belongs to what follows.
    if (skip('.') && !skip_digits()) position_ = integer_end;
    const qsizetype fraction_end = position_;
    if (skip('e') || skip('E')) {
      if (!skip('-')) skip('+');
      if (!skip_digits()) position_ = fraction_end;
    }
    const QStringView number = text_.sliced(start, position_ - start);
    bool is_integer = false;
    // An unmoved position means no fraction and no exponent. If the integer does not fit into 64
    // bits, the flag stays false and the next line reads it as a double.
    if (position_ == integer_end) value = number.toLongLong(&is_integer);
    if (!is_integer) value = number.toDouble();
    // A number such as 1e999 becomes infinite as a double, which a strict reading turns down.
    return accepts_infinity_ || std::isfinite(value.to_double());
  }

  bool skip_digits() {
    const qsizetype start = position_;
    while (next() >= '0' && next() <= '9') ++position_;
    return position_ > start;
  }

  void skip_blanks() {
    while (skip(' ') || skip('\n') || skip('\r') || skip('\t')) {
    }
  }

  bool skip(char16_t character) {
    if (next() != character) return false;
    ++position_;
    return true;
  }

  // Behind the end stands a zero, which is not allowed anywhere in a JSON text.
  char16_t next() const { return position_ < text_.size() ? text_[position_].unicode() : 0; }

  QStringView text_;
  qsizetype position_ = 0;
  bool accepts_infinity_ = false;
};

class JsonWriter {
 public:
  explicit JsonWriter(const JsonFormat& format) : format_(format) {}

  // The level is the number of arrays and objects around the value and matters only for the
  // indentation.
  void write(const Json& value, int level = 0) {
    switch (value.type()) {
      case Json::Type::Null:
        text_ += "null";
        break;
      case Json::Type::Bool:
        text_ += value.to_bool() ? "true" : "false";
        break;
      case Json::Type::Integer:
        text_ += QString::number(value.to_integer());
        break;
      case Json::Type::Double:
        text_ += std::isfinite(value.to_double()) ? float_text(value.to_double()) : "null";
        break;
      case Json::Type::String:
        write_string(value.to_string());
        break;
      case Json::Type::Array:
        write_items('[', value, ']', level, [&](const Json& item) { write(item, level + 1); });
        break;
      case Json::Type::Object:
        write_items('{', value.to_object(), '}', level, [&](const JsonMember& member) {
          write_string(member.key);
          text_ += format_.compact ? ":" : ": ";
          write(member.value, level + 1);
        });
        break;
    }
  }

  const QString& text() const { return text_; }

 private:
  template <typename Items, typename WriteItem>
  void write_items(QChar open, const Items& items, QChar close, int level, WriteItem write_item) {
    text_ += open;
    bool first = true;
    for (const auto& item : items) {
      // With indentation a line feed follows the comma, so a blank there would end up at the end
      // of the line.
      if (!first) text_ += format_.compact || format_.indent > 0 ? "," : ", ";
      first = false;
      start_line(level + 1);
      write_item(item);
    }
    // Empty brackets stay together. With an indent of 2, an array of 1 puts the 1 on a line of its
    // own behind two blanks, and the closing bracket at the start of the next.
    if (!first) start_line(level);
    text_ += close;
  }

  void start_line(int level) {
    if (format_.indent > 0) text_ += '\n' + QString(level * format_.indent, ' ');
  }

  void write_string(const QString& text) {
    text_ += '"';
    for (qsizetype i = 0; i < text.size(); ++i) {
      const QChar character = text[i];
      constexpr QStringView special = u"\"\\\b\f\n\r\t";
      if (const qsizetype index = special.indexOf(character); index >= 0) {
        text_ += '\\';
        text_ += "\"\\bfnrt"[index];
      } else if (character < ' ' || (format_.ascii_only && character > '~') ||
                 is_lone_surrogate(text, i)) {
        // Works on UTF-16 units, so with `ascii_only` a character beyond 16 bits becomes two
        // escapes, which read_code() joins again one after the other.
        text_ += "\\u" + QString::number(character.unicode(), 16).rightJustified(4, '0');
      } else {
        text_ += character;
      }
    }
    text_ += '"';
  }

  // UTF-8 has no form for half a character; escaped, it reads back as it was.
  static bool is_lone_surrogate(const QString& text, qsizetype i) {
    if (text[i].isHighSurrogate()) return i + 1 == text.size() || !text[i + 1].isLowSurrogate();
    return text[i].isLowSurrogate() && (i == 0 || !text[i - 1].isHighSurrogate());
  }

  JsonFormat format_;
  QString text_;
};

}  // namespace

Result<Json> parse_json(QStringView text) { return JsonParser(text).parse(); }

Result<Json> parse_json(const QByteArray& text) {
  const std::optional<QString> decoded = decode_utf8(text);
  if (!decoded) return Error{ui_text("The JSON text is no UTF-8.", "JSON 文本不是 UTF-8 编码。")};
  // The comparison gives 1 when the mark is there, and so cuts it off. The other parse_json() does
  // not do this and would fail at the mark.
  return parse_json(QStringView(*decoded).sliced(decoded->startsWith(QChar::ByteOrderMark)));
}

bool is_valid_json(QStringView json_str) { return JsonParser(json_str).begins_with_value(); }

QString json_text(const Json& value, const JsonFormat& format) {
  JsonWriter writer(format);
  writer.write(value);
  return writer.text();
}
