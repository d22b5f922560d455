#include "analysis/python/python_lexer.h"

#include "base/files.h"
#include "base/python_text.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// Reads texts with a NUL between them. Writes for each a line of tokens per line of text, or
// "refused" when Python finds it broken.
constexpr const char* tokenize_script = R"(
import io, sys, tokenize, unicodedata

KINDS = {tokenize.NAME: "name", tokenize.NUMBER: "number", tokenize.STRING: "string",
         tokenize.OP: "operator", tokenize.COMMENT: "comment"}

# Since Python 3.12 the parts of an f-string are tokens of their own. Here it is one, but for fields
# that go on in the next line without three quotes: only the line in which they begin is text.
def text_and_code(tokens):
    text, brackets = tokens[0], 0
    for token in tokens:
        if token.type == tokenize.OP:
            brackets += (token.string in "([{") - (token.string in ")]}")
        if text and token.type == tokenize.NL and len(tokens[-1].string) == 1:
            yield text._replace(type=tokenize.STRING, end=token.start)
            text = None
        elif not text and brackets:
            yield token
        elif not text:
            text = token
    yield text._replace(type=tokenize.STRING, end=tokens[-1].end)

def whole_strings(tokens):
    parts = [[]]
    for token in tokens:
        name = tokenize.tok_name[token.type]
        if name == "FSTRING_START":
            parts.append([])
        parts[-1].append(token)
        if name == "FSTRING_END":
            string = parts.pop()
            parts[-1] += text_and_code(string)
    return parts[0]

def tokens_of_lines(text):
    lines = text.split("\n")
    result = [[] for _ in lines]
    for kind, string, (row, start), (end_row, end), _ in whole_strings(tokenize.generate_tokens(
            io.StringIO(text, newline="\n").readline)):
        # A combining mark in a name is an error to this module, but not to Python.
        if kind == tokenize.ERRORTOKEN and unicodedata.category(string[0]) in ("Mn", "Mc"):
            kind = tokenize.NAME
        if kind == tokenize.ERRORTOKEN:
            raise SyntaxError
        if kind == tokenize.NAME and not ("a" + string).isidentifier():
            raise SyntaxError
        if kind not in KINDS:
            continue
        for number in range(row, end_row + 1):
            tokens = result[number - 1]
            first = start if number == row else 0
            last = end if number == end_row else len(lines[number - 1])
            if kind == tokenize.NAME and tokens and tokens[-1][0] == kind and tokens[-1][2] == first:
                first = tokens.pop()[1]
            tokens.append((kind, first, last))
    return lines, result

def written(line, tokens):
    units = [0]
    for character in line:
        units.append(units[-1] + (2 if character > "\uffff" else 1))
    return " ".join(f"{KINDS[kind]}:{units[first]}-{units[last]}" for kind, first, last in tokens)

results = []
for text in sys.stdin.buffer.read().decode().split("\0"):
    try:
        results.append("\n".join(map(written, *tokens_of_lines(text))))
    except (SyntaxError, tokenize.TokenError):
        results.append("refused")
sys.stdout.buffer.write("\0".join(results).encode())
)";

QByteArray written(const QList<PythonToken>& tokens) {
  static constexpr std::array kinds = {"name",     "number",  "string",
                                       "operator", "comment", "unknown"};
  QByteArray text;
  for (const PythonToken& token : tokens) {
    if (!text.isEmpty()) text += ' ';
    text.append(kinds[size_t(token.kind)]).append(':').append(QByteArray::number(token.start));
    text.append('-').append(QByteArray::number(token.end));
  }
  return text;
}

// The same from the tokens of a line as line_shape() finds without them.
LineShape shape_of(QStringView line, LineTokens line_tokens) {
  QList<PythonToken>& tokens = line_tokens.tokens;
  const auto is_string = [](const PythonToken& token) { return token.kind == TokenKind::String; };
  if (!tokens.isEmpty() && tokens.last().kind == TokenKind::Comment) tokens.removeLast();
  if (tokens.isEmpty()) return {.end = line_tokens.end, .has_code = line_tokens.end.backslash};
  const PythonToken last = tokens.last();
  return {.end = line_tokens.end,
          .has_code = true,
          .only_string = std::all_of(tokens.begin(), tokens.end(), is_string),
          .ends_with_colon = !line_tokens.end.is_open() && last.kind == TokenKind::Operator &&
                             line.sliced(last.start, last.end - last.start) == u":"};
}

struct SourceText {
  QString name;
  QString text;
};

// Python reads line ends of every kind alike, so most variants of a file are one text.
QList<SourceText> source_texts() {
  QList<SourceText> texts;
  for (const QString& path : python_files()) {
    QSet<QString> seen;
    for (const FileVariant& variant : variants(*read_file(path))) {
      std::optional<QString> text = decode_utf8(variant.content);
      if (!text || text->contains(u'\0')) continue;
      if (text->startsWith(QChar::ByteOrderMark)) text->remove(0, 1);
      text = with_line_feeds(*text);
      if (seen.contains(*text)) continue;
      seen.insert(*text);
      texts += {path + ", " + variant.name, *text};
    }
  }
  return texts;
}

}  // namespace

class PythonLexerTest : public QObject {
  Q_OBJECT

 private slots:
  void finds_tokens_in_broken_code_data() {
    QTest::addColumn<QString>("lines");
    QTest::addColumn<QByteArray>("tokens");  // of the last line
    QTest::addColumn<LexerState>("end");
    const auto row = [](const char* name, const QString& lines, const char* tokens,
                        LexerState end = {}) {
      QTest::newRow(name) << lines << QByteArray(tokens) << end;
    };
    row("unclosed string", "a(']) # b", "name:0-1 operator:1-2 string:2-9", {1});
    row("string with a backslash at its end", "a = rb'\\'\\", "name:0-1 operator:2-3 string:4-10",
        {0, '\''});
    row("its unclosed last line", "'\\\n\"", "string:0-1");
    row("empty line in a docstring", "[f''' \\'''\n", "string:0-0",
        {.brackets = 1, .quote = '\'', .triple = true, .has_fields = true});
    row("strings in a string", "f\"{a[\"}\"]:'>{b}} {{\" + rf'\\{f'{c}'}\\''",
        "string:0-20 operator:21-22 string:23-38");
    row("its unfinished field", "f\"{a[\"k\"] c", "string:0-6 name:6-7 string:7-11");
    row("field over three lines", "[f\"{a  # it's\n (b, '}')\n}{c[\"k\"]}\" + d]",
        "string:0-10 operator:11-12 name:13-14 operator:14-15");
    row("its lines between", "f'{a} {\n b, # c}'", "name:1-2 operator:2-3 comment:4-9",
        {.brackets = 1, .field = {'\'', 0, 0}});
    row("unfinished field over other code", "[f'{a\n b]", "name:1-2 operator:2-3");
    row("unfinished field over a line indented alike", " f'{a(\n b", "name:1-2");
    row("stray characters", "a ?\\ b! \U0001F600",
        "name:0-1 unknown:2-3 unknown:3-4 name:5-6 unknown:6-7 unknown:8-10");
    row("stray closing brackets", ")]\n}(", "operator:0-1 operator:1-2", {1});
    row("names beyond ASCII", "\U0001D431\U0001D432+e\u0301a\u3000变量",
        "name:0-4 operator:4-5 name:5-8 name:9-11");
    row("unfinished numbers", "0x 1e 1_ .5_",
        "number:0-1 name:1-2 number:3-4 name:4-5 number:6-7 name:7-8 number:9-11 name:11-12");
    row("very long number", QString(1'000'000, '7'), "number:0-1000000");
    row("half an emoji", QString("1.5e+3") + QChar(0xd83d), "number:0-6 unknown:6-7");
    row("comment after a backslash", "\\\n# a \\", "comment:0-5");
  }

  void finds_tokens_in_broken_code() {
    QFETCH(const QString, lines);
    LineTokens found;
    for (const QString& line : lines.split('\n'))
      found = tokenize_line(line, state_before(line, found.end));
    QTEST(written(found.tokens), "tokens");
    QTEST(found.end, "end");
  }

  void a_line_has_the_shape_of_its_code() {
    const LexerState in_text{0, '"', true};
    const auto shape = [](QStringView line, LexerState start = {}) {
      const LineShape found = line_shape(line, start);
      return QByteArray(found.has_code ? "code" : "blank") + (found.only_string ? " string" : "") +
             (found.ends_with_colon ? " colon" : "");
    };
    QCOMPARE(shape(u" \f\t\u3000# if a:"), "blank");
    QCOMPARE(shape(u"", in_text), "code string");
    QCOMPARE(shape(u"a\"\"\" 'b' # c", in_text), "code string");
    QCOMPARE(shape(u"'a' + b"), "code");
    QCOMPARE(shape(u"\\"), "code");
    QCOMPARE(shape(u"if a: # b"), "code colon");
    QCOMPARE(shape(u"if a: b"), "code");
    QCOMPARE(shape(u"if a: ':'"), "code");
    QCOMPARE(shape(u"if a: \\"), "code");
    QCOMPARE(shape(u"a[b:"), "code");
  }

  void unfinished_code_ends_before_a_header() {
    for (const char* header : {"def a(", "\t\f class 类:", "async  def _a", "def\ta"})
      QVERIFY2(begins_like_header(QString(header)), header);
    for (const char* other : {"define a", "def", "def (a)", "class 1", "async class a",
                              "async for a", "x def a", "asyncdef a", "defclass b"})
      QVERIFY2(!begins_like_header(QString(other)), other);

    const LexerState none;
    const LexerState brackets{2};
    const LexerState backslash{0, 0, false, true};
    const LexerState text{1, '"', true};
    const LexerState continued_string{0, '"'};
    QVERIFY(state_before(u"def a", brackets) == none);
    QVERIFY(state_before(u"def a", backslash) == none);
    QVERIFY(state_before(u"a", brackets) == brackets);
    QVERIFY(state_before(u"def a", text) == text);
    QVERIFY(state_before(u"def a", text, HeaderLines::EndBracketsAndStrings) == none);
    QVERIFY(state_before(u"def a", continued_string, HeaderLines::EndBracketsAndStrings) ==
            continued_string);
  }

  void agrees_with_python() {
    const QList<SourceText> texts = source_texts();
    QByteArray input;
    for (const SourceText& source : texts) input += source.text.toUtf8() + '\0';
    input.chop(1);
    const QList<QByteArray> results = run_python(tokenize_script, input).split('\0');
    QCOMPARE(results.size(), texts.size());
    qsizetype refused = 0;
    for (qsizetype i = 0; i < texts.size(); ++i) {
      if (results[i] == "refused")
        ++refused;
      else
        compare(texts[i], results[i].split('\n'));
      if (QTest::currentTestFailed()) return;
    }
    qInfo("Compared %lld texts, %lld more are no valid Python.", texts.size() - refused, refused);
    QVERIFY(texts.size() > 100 && refused < texts.size() / 10);
  }

 private:
  void compare(const SourceText& source, const QList<QByteArray>& expected) {
    const QStringList lines = source.text.split('\n');
    QCOMPARE(lines.size(), expected.size());
    LexerState state;
    for (qsizetype i = 0; i < lines.size(); ++i) {
      state = state_before(lines[i], state);
      const LineTokens found = tokenize_line(lines[i], state);
      const QByteArray place = source.name.toUtf8() + ", line " + QByteArray::number(i + 1) + ": ";
      QCOMPARE(place + written(found.tokens), place + expected[i]);
      QVERIFY2(line_shape(lines[i], state) == shape_of(lines[i], found), place);
      state = found.end;
    }
    QVERIFY2(!state.is_open(), qPrintable(source.name));
  }
};

const AddTest<PythonLexerTest> add("python_lexer_test");
#include "python_lexer_test.moc"
