/*
 * Checks a JSON reader and writer against Python's json module: run_python gets the same inputs,
 * so Python decides what is valid and how it is written. One table of texts feeds both the
 * comparison of whole documents and that of values followed by other text. The other tests cover
 * what that comparison leaves open: nesting and number limits, error positions, lone surrogates,
 * the order of members and lookups of missing values.
 */
#include "base/ordered_json.h"

#include <limits>

#include "base/files.h"
#include "python.h"
#include "test_registry.h"

namespace {

const char* const texts[] = {
    // Values
    "null", " \t\r\n[true , false]\n", "[0, -0, 7, -12, 9223372036854775807, -9223372036854775808]",
    "[1.0, -0.0, 0.1, 1e5, 1E+2, 12.50, 0.0001, 0.00001, 1.5e-7, 123456789012345680.0]",
    "[1e15, 1e16, 9007199254740993.0, 5e-324, 1.7976931348623157e308, 1e-400, 2.5E-1]",
    R"("\" \\ \/ / \b\f\n\r\t \u0000 \u001F \u00e9 \uD83D\ude00")",
    "\"\x7f é 中文 😀 \xe2\x80\xa8\"",
    R"({"b": 1, "a": {"10": [], "9": {}}, "": [[1, 2], {"x": null}]})",
    R"({"a": 1, "b": 2, "a": 3, "\u0061": 4})", "\ufeff[]",
    // No JSON
    "", " ", "nul", "True", "NaN", "-Infinity", "1 2", "[1] x", "'a'", "{a: 1}", "[", "]", "[1",
    "[1,", "[1,]", "[,1]", "[1 2]", "[1}", "{", "{\"a\"", "{\"a\":", "{\"a\":}", "{\"a\" 1}",
    "{\"a\":1", "{\"a\":1,", "{\"a\":1,}", "{\"a\":1]", "{1:2}", "01", "-", "+1", ".5", "1.",
    "1.e2", "1e", "1e+", "-a", "0x10", "1_000", "١", "\"", "\"a", "\"\\", "\"\\\"", R"("\x41")",
    R"("\u12")", R"("\u12g4")", R"("\u 123")", "\"a\nb\"", "\"\t\"", "// x\n1", "\f1", "\u00a0[]"};

// For each line, a text in hexadecimal form, its four dumps in the same form or an empty line.
constexpr const char* python_script = R"(
import json, sys
for line in sys.stdin:
    try:
        value = json.loads(bytes.fromhex(line), parse_constant=int)
        dumps = [json.dumps(value), json.dumps(value, separators=(',', ':')),
                 json.dumps(value, indent=4), json.dumps(value, ensure_ascii=False)]
        print(*[dump.encode().hex() for dump in dumps])
    except ValueError:
        print()
)";

// Joins the four forms without a separator, just as fromHex skips the blanks between Python's four
// fields. Text that is not valid gives an empty array, equal to the empty line that the script
// prints on ValueError.
QByteArray dumps(const QByteArray& text) {
  const Result<Json> value = parse_json(text);
  if (!value) return {};
  return (json_text(*value) + json_text(*value, {.compact = true}) +
          json_text(*value, {.indent = 4}) + json_text(*value, {.ascii_only = false}))
      .toUtf8();
}

}  // namespace

class OrderedJsonTest : public QObject {
  Q_OBJECT
 private slots:
  void reads_and_writes_as_python_does() {
    QByteArrayList lines;
    for (const QByteArray text : texts) lines += text.toHex();
    // Hexadecimal keeps line ends and quotes inside a text from breaking the one line per text. In
    // the script, parse_constant=int makes Python refuse NaN and -Infinity, since int("NaN")
    // raises ValueError.
    const QByteArrayList expected = run_python(python_script, lines.join('\n') + '\n').split('\n');
    // The last line end leaves one empty piece after the split. With another count, texts and
    // answers would no longer pair up by index.
    QCOMPARE(expected.size(), std::ssize(texts) + 1);
    for (qsizetype i = 0; i < std::ssize(texts); ++i) {
      const QByteArray ours = dumps(texts[i]);
      const QByteArray theirs = QByteArray::fromHex(expected[i]);
      // The brackets turn "\n" into a QByteArray first, as two plain C strings cannot be added.
      QVERIFY2(ours == theirs, texts[i] + ("\n" + ours) + "\n" + theirs);
    }
  }

  void knows_what_begins_with_a_value() {
    QByteArrayList begins(std::begin(texts), std::end(texts));
    // raw_decode stops behind the first value and takes NaN, Infinity and 1e999, so "1e999 x"
    // counts here although parse_json refuses "1e999". It skips no blanks in front, so "
    // \t\r\n[true , false]\n" is a document but does not begin with a value.
    begins += {"1e999 x", "[NaN, -Infinity] x", "Infinity", "-Inf", "[1.]", "{} }", "\"a\"b"};
    constexpr const char* script = R"(
import json, sys
for line in sys.stdin:
    try:
        json.JSONDecoder().raw_decode(bytes.fromhex(line).decode())
        print(1)
    except ValueError:
        print(0)
)";
    QByteArray lines;
    QByteArray ours;
    for (const QByteArray& text : begins) {
      lines += text.toHex() + '\n';
      // The result is used unchecked because all these texts are valid UTF-8; one that is not
      // belongs in a different test.
      ours += is_valid_json(*decode_utf8(text)) ? "1\n" : "0\n";
    }
    QCOMPARE(ours, run_python(script, lines));
  }

  void refuses_what_it_could_not_hold() {
    // A million open brackets must come back as an error and not use up the call stack.
    QVERIFY(!parse_json(QByteArray(1'000'000, '[')));
    QVERIFY(!parse_json(QByteArray("{\"a\":").repeated(1'000'000)));
    QVERIFY(!parse_json("1e999"));
    QVERIFY(!parse_json("\"\xff\""));
    // NaN and infinity, which 1e308 * 10 gives, have no form in JSON and are written as null.
    QCOMPARE(json_text(JsonArray{std::numeric_limits<double>::quiet_NaN(), 1e308 * 10}),
             "[null, null]");
  }

  void an_error_tells_where() {
    // Lines and columns count from 1: in the third line two blanks, "b", the colon and a blank
    // fill columns 1 to 7, so x is at 8.
    const Result<Json> value = parse_json("{\n  \"a\": 1,\n  \"b\": x\n}");
    QVERIFY(!value);
    QCOMPARE(value.error().english, "The JSON text is not valid at line 3, column 8.");
  }

  void half_a_surrogate_pair_survives_utf8() {
    // A lone half has no UTF-8 form, so it stays an escape even with ascii_only off, while the
    // whole pair is written as itself. In the second string the halves stand in the wrong order
    // and form no pair.
    const QByteArray text = R"(["\ud83d", "\ude00\ud83d", "\ud83dx", "😀"])";
    const Result<Json> value = parse_json(text);
    QVERIFY(value);
    QCOMPARE(json_text(*value, {.ascii_only = false}).toUtf8(), text);
  }

  void members_keep_their_places() {
    JsonObject object;
    for (int i = 40; i > 0; --i) object.set(QString::number(i), i);
    // This leaves 3, 2, 1 in that order. Setting "2" again keeps its place, but "1" is removed
    // before it is set and so lands behind "z".
    for (int i = 40; i > 3; --i) object.remove(QString::number(i));
    object.set("z", JsonArray{"x", 1.5});
    object.set("2", "new");
    object.remove("1");
    object.set("1", true);
    QCOMPARE(json_text(object), R"({"3": 3, "2": "new", "z": ["x", 1.5], "1": true})");
    QVERIFY(!object.contains("40"));
  }

  void answers_can_be_read_without_tests() {
    const Json answer =
        parse_json(R"({"body": {"frames": [{"line": 7}, {"line": 8.0}], "n": 1.5}})").value_or({});
    const Json body = answer["body"];
    QList<qint64> lines;
    for (const Json& frame : body["frames"]) lines += frame["line"].to_integer();
    QCOMPARE(lines, (QList<qint64>{7, 8}));
    // A missing member or an index past the end gives a null value that can be asked further, so
    // the chain with [2] ends in its fallback. Whole doubles read as integers, 8.0 as 8, while 1.5
    // gives the fallback -1. Equality still tells 1, 1.0 and true apart.
    QCOMPARE(body["frames"][0]["line"].to_double(), 7.0);
    QCOMPARE(body["n"].to_integer(-1), -1);
    QCOMPARE(body["frames"][2]["line"]["x"].to_string("none"), "none");
    QCOMPARE(answer["frames"].size(), 0);
    QVERIFY(Json(1) != Json(1.0) && Json(1) != Json(true) && Json() == answer["other"]);
  }
};

// Constructed during static initialisation, so no call is needed here. The moc file follows the
// class because Q_OBJECT stands in a source file.
const AddTest<OrderedJsonTest> add("ordered_json_test");
#include "ordered_json_test.moc"
