/*
 * Checks the comparison of a document's lines with another text, and the exchange of lines that
 * turns the one into the other. Altered versions of real Python files are taken over in full, and
 * Python's own parser then judges whether the result is the same program. Small texts written by
 * hand fix where each difference begins and ends, so that a reader sees whole functions and can
 * take over one without the rest. All places are indexes into the lines of the document before the
 * exchange.
 */
#include "canvas/document/compared_code.h"

#include <QJsonArray>
#include <QJsonDocument>

#include "base/files.h"
#include "base/python_text.h"
#include "canvas/document/canvas_tree.h"
#include "canvas/document/line_indentation.h"
#include "document_check.h"
#include "other_version.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// The index in this list is the line's place in the document, which is what the differences refer
// to.
QStringList sources_of(const CanvasDocument& document) {
  QStringList sources;
  for (const LinePtr& line : document.item_line_list_as_codelineno()) sources += line->source();
  return sources;
}

// What even a text that is no Python must have in common with its copy.
QStringList code_of(const QString& text) {
  // Blank lines, kinds of line ends and a byte-order mark are dropped, and indents are compared by
  // width, so "    a " becomes "4 a". Differences in these do not count as other code.
  QStringList code;
  for (const QString& line : with_line_feeds(text).remove(QChar::ByteOrderMark).split('\n')) {
    if (is_blank(line)) continue;
    code += QString::number(indent_width(line)) + ' ' + strip(line);
  }
  return code;
}

// Takes over all of a text. Tells what is wrong then, or nothing.
QString take_over(CanvasDocument& document, const QString& text) {
  // Both lists are taken before the exchange, as it changes the document and they are needed for
  // the checks behind it.
  const QList<LinePtr> old_lines = document.item_line_list_as_codelineno();
  const QStringList old_sources = sources_of(document);
  QList<LineExchange> exchanges;
  QList<LinePtr> staying;
  QStringList staying_sources;
  int end = 0;
  // Collects the lines between the end of the last difference and the given place. With ten lines
  // and one exchange from 3 to 5, the places 0 to 2 and 5 to 9 stay. A difference may begin right
  // where the last one ended, but not before that.
  const auto stay_until = [&](int place) {
    if (place < end) return false;
    staying += old_lines.sliced(end, place - end);
    staying_sources += old_sources.sliced(end, place - end);
    return true;
  };
  for (const CodeDifference& difference : compare_code(old_sources, text)) {
    if (!stay_until(difference.exchange.first)) return "differences touch";
    end = difference.exchange.end;
    exchanges += difference.exchange;
  }
  stay_until(int(old_lines.size()));

  // The places of all exchanges count in the old lines, so they are handed over together and not
  // one by one.
  exchange_lines(document, exchanges);
  document.settle();
  if (const QString fault = fault_of(document); !fault.isEmpty()) return fault;
  if (!compare_code(sources_of(document), text).isEmpty()) return "there still is a difference";
  // This does not rely on compare_code(), which would overlook the same mistake twice.
  if (code_of(document.text()) != code_of(text)) return "the lines are others";
  QList<LinePtr> left = document.item_line_list_as_codelineno();
  const QSet<LinePtr> expected(staying.begin(), staying.end());
  // Drops the lines that came in. What is left must be the same objects as before in the same
  // order, so pointers to unchanged lines stay good.
  left.removeIf([&expected](const LinePtr& line) { return !expected.contains(line); });
  if (left != staying) return "a line that stays is another one now";
  for (qsizetype i = 0; i < staying.size(); ++i)
    if (staying[i]->source() != staying_sources[i]) return "a line that stays has changed";
  return {};
}

// For each pair of texts whether they are the same program: "True", "False", or "None" when the
// first is no program.
constexpr const char* compare_trees = R"(
import ast, json, sys, warnings
warnings.simplefilter("ignore")
def tree(text):
    try:
        return ast.dump(ast.parse(text.lstrip("\ufeff")))
    except (SyntaxError, ValueError, RecursionError):
        return None
for target, result in json.load(sys.stdin):
    wanted = tree(target)
    print(wanted and wanted == tree(result))
)";

}  // namespace

class ComparedCodeTest : public QObject {
  Q_OBJECT
 private slots:
  void what_is_taken_over_is_the_same_program() {
    // The environment variable asks for a longer run, with 12 versions of each file and not 4.
    const int round_count = qEnvironmentVariableIsSet("DROMBLE_PYTHON_FILES") ? 12 : 4;
    quint32 seed = 0;
    qsizetype programs = 0;
    qsizetype others = 0;
    for (const QString& path : python_files()) {
      const std::optional<QString> text = decode_utf8(*read_file(path));
      if (!text) continue;
      QJsonArray pairs;
      QStringList names;
      for (int round = 0; round < round_count; ++round) {
        // The seed goes up with every round over all files and is part of the name in a failure,
        // so a failing case can be found again.
        const QByteArray other = other_version(*text, ++seed).toUtf8();
        // The two remainders pair each variant of the file with each variant of the target: seed 7
        // takes number 2 and number 1, and 25 seeds in a row go through all 25 pairs.
        const FileVariant file = variants(text->toUtf8())[seed % 5];
        const FileVariant target = variants(other)[seed / 5 % 5];
        names += QString("%1, %2, seed %3, %4").arg(path, file.name).arg(seed).arg(target.name);
        CanvasDocument document(*decode_utf8(file.content));
        const QString target_text = *decode_utf8(target.content);
        const QString fault = take_over(document, target_text);
        if (!fault.isEmpty()) QFAIL(qPrintable(names.last() + ": " + fault));
        // The script reads the wanted text first and the result second, and prints one answer for
        // each pair in this order.
        pairs += QJsonArray{target_text, document.text()};
      }
      // One Python process answers for all rounds of a file. The output ends with a line feed, so
      // split() gives an empty last piece, which the loop over the names does not reach.
      const QList<QByteArray> answers =
          run_python(compare_trees, QJsonDocument(pairs).toJson()).split('\n');
      for (qsizetype i = 0; i < names.size(); ++i) {
        // "None" means that the wanted text itself is no program, which says nothing about the
        // exchange and is only counted.
        QVERIFY2(answers[i] != "False", qPrintable(names[i]));
        ++(answers[i] == "True" ? programs : others);
      }
    }
    // Without this the test could pass although hardly any pair was a program that could be
    // compared.
    QVERIFY(programs > others);
  }

  // However much it has in common with the one beside it.
  void a_function_that_comes_or_goes_is_one_difference() {
    // The fixed seed picks the same houses in every run. One house may be picked more than once.
    QRandomGenerator random(1);
    for (const QString& path : python_files()) {
      const std::optional<QString> text = decode_utf8(*read_file(path));
      if (!text) continue;
      const CanvasDocument document(*text);
      const QStringList lines = sources_of(document);
      const QList<HousePtr> houses = document.get_all_flow_house_from_canvas_scene();
      for (int i = 0; i < std::min<qsizetype>(houses.size(), 8); ++i) {
        const House& house = *houses[random.bounded(int(houses.size()))];
        // The name line belongs to the house, so the way to a place in the text leads through the
        // header it is mapped to.
        const LinePtr header = house.name_line()->line_mapping();
        int first = header->place();
        // Decorators with the indent of the header belong to the function, so the copy starts at
        // the topmost of them.
        while (first > 0 && lines[first - 1].startsWith(header->white_space().toString() + '@'))
          --first;
        const int end = last_line_of(house)->place() + 1;
        QStringList function = lines.sliced(first, end - first);
        function[header->place() - first]
            .replace("def ", "def new_")
            .replace("class ", "class new_");
        // The copy goes once above and once below its original, where nearly all of its lines
        // match those beside it. The difference must still cover exactly the copy, without the
        // blank lines around it.
        for (const int place : {first, end}) {
          const QStringList more_lines = lines.first(place) + QStringList("") + function +
                                         QStringList("") + lines.sliced(place);
          const QList<CodeDifference> coming = compare_code(lines, more_lines.join('\n'));
          const QList<CodeDifference> going = compare_code(more_lines, lines.join('\n'));
          const QString name = QString("%1, line %2").arg(path).arg(place + 1);
          QVERIFY2(coming.size() == 1 && going.size() == 1, qPrintable(name));
          QCOMPARE(coming[0].shown.lines, function);
          // When the copy goes, the places count in the longer text, as that is the old one here.
          const auto& [going_first, going_end, nothing] = going[0].shown;
          QCOMPARE(more_lines.sliced(going_first, going_end - going_first), function);
        }
      }
    }
  }

  void a_function_can_be_taken_over_when_the_text_has_nothing_else() {
    const QString above = "import x\n\n\n";
    const QString below = "\n\n\n@x\ndef c():\n    pass\n";
    CanvasDocument document(above + "@x\ndef a():\n    pass" + below);
    const QString function = "def a(b):\n    return b";
    const QList<CodeDifference> differences = compare_code(sources_of(document), function);
    // What stands above, the function itself and what stands below are separate differences. So
    // the middle one can be taken over alone, and it also takes away the decorator that the new
    // function lacks.
    QCOMPARE(differences.size(), 3);
    exchange_lines(document, {differences[1].exchange});
    QCOMPARE(document.text(), above + function + below);
    QCOMPARE(take_over(document, function), QString());
    QCOMPARE(document.text(), function + '\n');
  }

  void differences_are_what_a_reader_sees_data() {
    QTest::addColumn<QString>("text");
    QTest::addColumn<QString>("other");
    QTest::addColumn<QString>("differences");  // places that go, and the lines that come for them
    const auto row = [](const char* name, const QString& text, const QString& other,
                        const QString& differences) {
      QTest::newRow(name) << text << other << differences;
    };
    const auto replaced = [](QString text, const char* old_part, const char* new_part) {
      return text.replace(old_part, new_part);
    };
    const QString functions =
        "class A:\n"
        "    def a(self):\n        return 1\n\n"
        "    def c(self):\n        return 1\n\n"
        "    def d(self):\n        return 1\n\n\n"
        "x = 1\n";
    row("blank lines and blanks at line ends", functions,
        replaced(functions, "\n\n", "  \n").replace("x", "\n\n\nx") + "\n\n", "");
    row("tabs", functions, replaced(functions, "    ", "\t"), "");
    row("CR LF and a byte-order mark", functions,
        QChar(QChar::ByteOrderMark) + replaced(functions, "\n", "\r\n"), "");
    // The bodies of a, b and c are equal, so matching line by line could as well start the
    // difference at the "return 1" of a. The new function must be shown whole, from its header on.
    row("a similar function", functions,
        replaced(functions, "    def c", "    def b(self):\n        return 1\n\n    def c"),
        "4-3:     def b(self):|        return 1\n");
    row("a similar function goes", functions,
        replaced(functions, "    def c(self):\n        return 1\n\n", ""), "5-6: \n");
    row("a similar function at the end of the class", functions,
        replaced(functions, "\n\n\nx", "\n\n    def e(self):\n        return 1\n\n\nx"),
        "10-9:     def e(self):|        return 1\n");
    const QString decorated = "@x\ndef a():\n    pass\n\n\n@x\ndef c():\n    pass\n";
    // All decorators are equal here, and the one shown has to be that of the new function, not of
    // its neighbour.
    row("a decorated function", decorated,
        replaced(decorated, "\n@x\ndef c", "\n@x\ndef b():\n    pass\n\n\n@x\ndef c"),
        "4-3: @x|def b():|    pass\n");
    const QString same_names = "@x\ndef a(b: int):\n    pass\n\n\n@x\ndef a(b: str):\n    pass\n";
    row("a function with the name of others", same_names,
        "@x\ndef a(b: bool):\n    pass\n\n\n" + same_names, "1-0: @x|def a(b: bool):|    pass\n");
    row("a function above one with another header", decorated,
        replaced(decorated, "\n@x\ndef c()", "\n@x\ndef b():\n    return\n\n\n@x\ndef c(d)"),
        "4-3: @x|def b():|    return\n7-7: def c(d):\n");
    row("a function below a line that changes", decorated,
        replaced(decorated, "a():\n    pass", "a():\n    return\n\n\n@x\ndef b():\n    return"),
        "3-3:     return\n4-3: @x|def b():|    return\n");
    row("a new file", "", "\n\na = 1\n\nb = 2\n", "1-0: a = 1||b = 2\n");
    row("an empty one", "a = 1\n\nb = 2\n", "", "1-3: \n");
    row("only a part", functions, "x = 1", "1-9: \n");
    row("only a function whose last line is another one", functions,
        "class A:\n    def a(self):\n        return 2\n",
        "3-3:         return 2\n5-9: \n12-12: \n");
    row("a comment for what is left out", functions,
        "class A:\n    def a(self):\n        return 2\n\n    # ...\n",
        "3-3:         return 2\n5-9:     # ...\n12-12: \n");
    // Neighbouring changes inside one function are shown as one difference.
    row("lines of one function", "def a():\n    if b:\n        c()\n    d()\n",
        "def a():\n    if b:\n        e()\n    f()\n", "3-4:         e()|    f()\n");
    row("blanks in a text", "a = '''b\nc\n'''\nd = 1\n", "a = '''b\nc \n\n'''\nd = 1 \n",
        "2-2: c |\n");
    row("a blank line less in a text", "a = '''\n\n\nb'''\n", "a = '''\n\nb'''\n", "2-2: \n");
    // The code is the same, but the blank line between is now outside the new string's text, where
    // it would count, so it has to go.
    row("code becomes a text", "a = 1\n\nb = 2\n", "'''\na = 1\nb = 2\n'''\n",
        "1-0: '''\n2-2: \n4-3: '''\n");
    // Python does not take a no-break space for white space, so at the end of a line it is a real
    // difference.
    row("a blank that is none to Python", "a = 1\u00a0\n", "a = 1\n", "1-1: a = 1\n");
    const QString data = QString("    0,\n").repeated(300);
    row("a line among many equal ones", "a = [\n" + data + data + "]\n",
        "a = [\n" + data + "    1,\n" + data + "]\n", "302-301:     1,\n");
    QString loops;
    for (int i = 0; i < 120; ++i) loops += QString("a = %1\nfor b in a:\n    c()\nd = %1\n").arg(i);
    row("lines on both sides of some that a file has very often", loops,
        replaced(replaced(loops, " = 10\n", " = 'ten'\n"), "a = 110\n", ""),
        "41-41: a = 'ten'\n44-44: d = 'ten'\n441-441: \n");
    // The indent of the file wins: "    b()" equals the line with a tab, and the new line comes
    // with a tab as well.
    row("a line in a file with tabs", "def a():\n\tb()\n", "def a():\n    b()\n    c()\n",
        "3-2: \tc()\n");
  }
  void differences_are_what_a_reader_sees() {
    QFETCH(QString, text);
    QFETCH(QString, other);
    QString found;
    for (const CodeDifference& difference : compare_code(sources_of(CanvasDocument(text)), other)) {
      const auto& [first, end, lines] = difference.shown;
      found += QString("%1-%2: %3\n").arg(first + 1).arg(end).arg(lines.join('|'));
    }
    QTEST(found, "differences");
  }
};

const AddTest<ComparedCodeTest> add("compared_code_test");
#include "compared_code_test.moc"
