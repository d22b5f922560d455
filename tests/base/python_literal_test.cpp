/*
 * Compares a reader of Python literals with Python's ast.literal_eval. Each text is parsed here
 * and sent, together with the repr of its value or null, to a script that prints only the
 * disagreements, so empty output means success. Two further tests check error positions and the
 * comparison and lookup of values, which the script does not see.
 */
#include "base/python_literal.h"

#include <QJsonArray>
#include <QJsonDocument>

#include "python.h"
#include "test_registry.h"

namespace {

// Whole values and broken ones; Python itself decides which are which.
const QStringList texts = {
    // Names and numbers
    "None", "True", "False", "...", "Ellipsis", "hello", "none", "None1", "True False", "-True",
    "0", "42", "-7", "+7", "- 7", "--7", "~7", "00", "0_0", "007", "0_7", "1_000", "1__0", "1_",
    "_1", "0xFf", "0x_f", "0x", "0xfg", "0o17", "0o18", "0b101", "0B1_0", "0b12", "-0x10", "1 2",
    "9223372036854775807", "9223372036854775808", "-9223372036854775808", "-9223372036854775809",
    "0xFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF", "-0b1" + QString(90, '0'), QString(4300, '9'),
    QString(4301, '9'), "0x" + QString(100000, 'f'), "1+2", "2*3", "2**3", "１",
    // Floats and complex numbers
    "1.5", "1.", ".5", ".", "1e5", "1E+5", "1e-5", "0.0001", "0.00001", "1e15", "1e16", "1e22",
    "123456789012345678.0", "9007199254740993.0", "0.1", "5e-324", "1e-400", "1e400", "-1e400",
    "1.7976931348623157e308", "-0.0", "07.5", "1_0.0_1e0_1", "1._5", "1_.5", "1e", "1e_5", "1.2.3",
    "3j", "-3j", "0j", "-0j", "07j", "1.5J", "1e20j", "1+2j", "1 - 2j", "-1-2j", "-0.0+0j",
    "-0.0-0j", "1e400-1e400j", "(1+2j)", "1j+2", "1j+2j", "1+2j+3j", "1+-2j", "True+1j",
    // Strings
    "''", "'a'", "\"a\"", "'it\"s'", "\"it's\"", "'''it's \"so\"'''", "'it\\'s'", "'a", "a'",
    "'a\nb'", "'''a\nb'''", "'''a\r\nb\rc'''", "'''a''", "''''a'''", "'a\\\nb'", "r'a\\\nb'",
    "'a' 'b'", "'a'\"b\" '''c'''", "'a'\n'b'", "('a'\n'b')", "'a' b'b'", "b'a' B\"b\"", "'a' 1",
    "'a' + 'b'", "u'a'", "U'a'", "r'\\n'", "R'\\''", "r'\\'", "'\\'", "ur'a'", "br'\\x'", "Rb'\\''",
    "bb'a'", "f'a'", "f'{1}'", "'a' f'b'", "rf'a'", "x'a'", "r 'a'",
    "'\\a\\b\\f\\n\\r\\t\\v\\\\\\'\\\"'", "'\\0\\18\\101\\1011\\777'", "'\\x41\\xe9'", "'\\x4'",
    "'\\x+1'", "'\\u4e2d\\u00ad'", "'\\u12'", "'\\U0001F600'", "'\\U00110000'", "'\\ud800x'",
    "'\\udc00\\ud800'", "'\\d\\ \\é'", "'\\N'", "'\\N{no such name}'", "'中文 é 😀'",
    "'\u00a0\u200b\u2028\u3000\ue000\U000e0001'", "'\x01\x7f\t'", "b'a\\xff\\0\\n\\'\"'",
    "b'\\u0041\\N'", "b'\\777\\400'", "b'é'", "rb'\\é'", "b'\\é'",
    // Containers
    "()", "(1)", "(1,)", "((1))", "(,)", "(1,,)", "1,", "1, 2", ",", "(1, 2", "1)", "(1]", "[]",
    "[1, 'a', [2.0, (3,)], {}]", "[1,]", "[,]", "[1 2]", "[1, 2][0]", "[*[1]]", "[x for x in ()]",
    "{}", "{,}", "{1}", "{1, 1.0, True, 2}", "set()", "set( )", "set", "set([1])", "set(())",
    "frozenset()", "{1: 2, 'b': [3],}", "{1: 2, 1: 3}", "{1: 'a', 2: 'b', 1.0: 'c', True: 'd'}",
    "{1+0j: 1, 1: 2}", "{0.0: 1, -0.0: 2, 0: 3}", "{'1': 1, b'1': 2, 1: 3}",
    "{(1, 'a'): 1, (1.0, 'a'): 2}", "{9007199254740993: 1, 9007199254740992.0: 2}",
    "{100000000000000000000: 1, 1e20: 2}", "{None: 1, ...: 2, (): 3}", "{[1]: 2}", "{(1, [2]): 3}",
    "{{}}", "{1: 2, 3}", "{1, 2: 3}", "{1:}", "{:}", "{**{}}", "dict(a=1)",
    "{'a': {'b': {'c': 1}}}", QString(200, '[') + QString(200, ']'),
    QString(201, '[') + QString(201, ']'), QString(100000, '['), QString(100000, '('),
    QString("{1:").repeated(100000),
    // Blanks, lines, comments and code
    "", " ", "\n", "#", "  1  ", "\t1", "\f1", "\v1", "\u00a01", "\ufeff1", "\n\n1\n\n", "1\n2",
    "1 # one", "# one\n1", "[1, # one\n 2\n]", "[1, # one]", "[\n1\r\n,\r2]", "'# no'", "1 \\\n+2j",
    "1 \\", "1 \\\n", "\\ 1", "1;", "1 if 1 else 2", "print(1)", "__import__('os')", "a.b",
    "lambda: 1", "'%s' % 1", QString("1") + QChar(0)};

// Prints each text for which the two disagree, with Python's answer and ours.
const char* const compare_script = R"(
import ast, json, sys, warnings
warnings.simplefilter('ignore')
for text, ours in json.load(sys.stdin.buffer):
    try:
        theirs = repr(ast.literal_eval(text))
    except (ValueError, SyntaxError, TypeError):
        theirs = None
    if theirs != ours:
        print(ascii((text[:80], theirs, ours)))
)";

}  // namespace

class PythonLiteralTest : public QObject {
  Q_OBJECT
 private slots:
  // Some texts stand on both sides of a limit of Python: 4300 and 4301 decimal digits, or brackets
  // 200 and 201 deep. The script calls repr inside its try, so a number that Python reads but will
  // not write in decimal, such as 0x with 100,000 f under the default limit, counts as no value. A
  // list as a key raises TypeError and counts as none too.
  void reads_and_writes_literals_as_python_does() {
    QJsonArray cases;
    for (const QString& text : texts) {
      const Result<PythonValue> value = parse_python_literal(text);
      // A failed parse becomes JSON null, which Python reads as None, the same mark the script
      // uses for a refused text. The literal None gives the string "None" instead, so the two are
      // not confused. Adding a QJsonArray with += appends it as one element, which keeps each text
      // and its answer a pair.
      cases += QJsonArray{text, value ? QJsonValue(value->repr()) : QJsonValue()};
    }
    // JSON carries NUL and other control characters as escapes. The script reads the bytes of
    // stdin, so the locale plays no part, and it shortens texts to 80 characters when it reports
    // them, as some are over 100,000 long.
    QCOMPARE(run_python(compare_script, QJsonDocument(cases).toJson()), "");
  }

  void tells_where_a_text_is_no_value() {
    // Positions count from 1 in whole characters: bracket, quote, emoji, quote, comma and blank
    // are 1 to 6, so hello begins at 7. In UTF-16 units it would be 8, as the emoji takes two.
    QCOMPARE(parse_python_literal(u"('😀', hello)").error().english,
             "No Python value at character 7");
  }

  void finds_values_whatever_the_order() {
    const PythonValue settings = *parse_python_literal(u"{'width': 80, 'on': {2, 1}, 3: None}");
    // Neither the order of members nor that of the set matters, and 3.0 equals the key 3 as in
    // Python. The empty braces after 3.0 are None.
    QVERIFY(settings ==
            PythonValue::dictionary({{3.0, {}}, {"on", PythonValue::set({1, 2})}, {"width", 80}}));
    QVERIFY(settings != PythonValue::dictionary({{"width", 80}}));
    QCOMPARE(settings.find("width")->to_integer(), 80);
    // A key whose value is None is found, whereas a missing key gives a result that tests as
    // false. Callers can tell the two apart.
    QVERIFY(settings.find(3) == PythonValue());
    QVERIFY(!settings.find("height"));
    // The items of a dictionary start with its first key in written order. The printed form has no
    // quotes, unlike repr.
    QCOMPARE(printed_form(settings.items().first()), "width");
  }
};

const AddTest<PythonLiteralTest> add("python_literal_test");
#include "python_literal_test.moc"
