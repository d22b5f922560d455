#include "analysis/python/python_syntax.h"

#include <QDataStream>
#include <QMetaEnum>
#include <csignal>

#include "base/background.h"
#include "base/files.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

using Field = SyntaxNode::Field;
using Kind = SyntaxNode::Kind;

constexpr const char* debian_python = "/usr/bin/python3";

SyntaxNode module_of(const QString& source) { return *parse_python(source)->module; }

template <typename Enum>
QString name_of(Enum value) {
  return QMetaEnum::fromType<Enum>().valueToKey(int(value));
}

// The fields that can hold something else than nodes.
const QList<Field> plain_fields = {Field::name,   Field::id,         Field::attr,     Field::arg,
                                   Field::asname, Field::module,     Field::level,    Field::names,
                                   Field::value,  Field::conversion, Field::is_async, Field::simple,
                                   Field::rest,   Field::kwd_attrs,  Field::kind};

// Every node and all that is known of it, a line for each.
void describe(const SyntaxNode& node, int depth, QStringList& lines) {
  QStringList parts = {QString::number(depth), name_of(node.field()), name_of(node.kind()),
                       name_of(node.ctx())};
  for (const int place :
       {node.lineno(), node.col_offset(), node.end_lineno(), node.end_col_offset()})
    parts += QString::number(place);
  parts += QString::number(int(node.value_type()));
  for (const Field field : plain_fields) parts += node.texts(field);
  lines += parts.join(' ');
  for (const SyntaxNode& child : node.children()) {
    if (child.parent() != node) lines += "a child without its parent";
    describe(child, depth + 1, lines);
  }
}

QString describe(const ParsedSource& source) {
  if (!source.module)
    return QString("%1 %2").arg(source.error.lineno.value_or(0)).arg(source.error.message);
  QStringList lines;
  describe(*source.module, 0, lines);
  return lines.join('\n');
}

// The same from Python, for each file that is UTF-8.
constexpr const char* describe_files = R"(
import ast, struct, sys, warnings
warnings.simplefilter("ignore")
sys.setrecursionlimit(10000)
types = [type(None), str, bytes, int, float, complex, bool, type(...)]
plain_fields = sys.argv[1].split(",")

def column(data, line, column):
    if line < 1: return column
    before = b"".join(data[line - 1:])[:column].decode(errors="replace")
    return len(before.encode("utf-16-le")) // 2

def plain(item):
    if isinstance(item, bytes): return item.decode("latin-1")
    return item if isinstance(item, str) else repr(item)

def describe(node, field, depth, data, lines):
    first, last = getattr(node, "lineno", -1), getattr(node, "end_lineno", -1)
    place = [first, column(data, first, getattr(node, "col_offset", -1)),
             last, column(data, last, getattr(node, "end_col_offset", -1))]
    context = type(node.ctx).__name__ if hasattr(node, "ctx") else "Other"
    value = getattr(node, "value", None)
    value_type = 0 if isinstance(value, ast.AST) else types.index(type(value))
    parts = [depth, field, type(node).__name__, context, *place, value_type]
    for name in plain_fields:
        content = getattr(node, name, None)
        items = content if isinstance(content, list) else [content]
        parts += [plain(i) for i in items if i is not None and not isinstance(i, ast.AST)]
    lines.append(" ".join(map(str, parts)))
    for name, content in ast.iter_fields(node):
        for child in content if isinstance(content, list) else [content]:
            if isinstance(child, ast.AST) and name != "ctx":
                describe(child, name, depth + 1, data, lines)

for path in sys.stdin.read().splitlines():
    try:
        text = open(path, encoding="utf-8-sig").read()
    except UnicodeDecodeError:
        continue
    lines = []
    try:
        describe(ast.parse(text), "Other", 0, text.encode().splitlines(keepends=True), lines)
    except SyntaxError as error:
        lines = [f"{error.lineno or 0} {error.msg}"]
    answer = "\n".join(lines).encode("utf-16-be", "surrogatepass")
    sys.stdout.buffer.write(struct.pack(">I", len(answer)) + answer)
)";

}  // namespace

class PythonSyntaxTest : public QObject {
  Q_OBJECT
 private slots:
  void init() { set_python_interpreter(debian_python); }

  void trees_are_those_of_python() {
    QStringList names;
    for (const Field field : plain_fields) names += name_of(field);
    const QStringList files = python_files();
    const QByteArray answer =
        run_python(describe_files, files.join('\n').toUtf8(), {names.join(',')});
    QDataStream expected_trees(answer);
    for (const QString& path : files) {
      const std::optional<QString> text = decode_utf8(*read_file(path));
      if (!text) continue;
      QString expected;
      expected_trees >> expected;
      const Result<ParsedSource> source = parse_python(*text);
      QVERIFY2(source, qPrintable(path));
      const QStringList found = describe(*source).split('\n');
      const QStringList wanted = expected.split('\n');
      for (qsizetype i = 0; i < std::max(found.size(), wanted.size()); ++i)
        if (found.value(i) != wanted.value(i))
          QFAIL(qPrintable(path + "\nfound:  " + found.value(i) + "\nPython: " + wanted.value(i)));
    }
    QVERIFY(expected_trees.atEnd());
  }

  void difficult_sources_get_an_answer_data() {
    QTest::addColumn<QString>("source");
    QTest::addColumn<int>("lineno");  // of the error; 0 for none, -1 for a tree
    QTest::addColumn<int>("column");
    const auto tree = [](const char* name, const QString& source) {
      QTest::newRow(name) << source << -1 << 0;
    };
    tree("nothing", "");
    tree("a long sum", QString("a + ").repeated(1000) + "a");
    tree("a long choice", "if a: pass\n" + QString("elif b: pass\n").repeated(3000));
    tree("byte-order mark", QString(QChar::ByteOrderMark) + "a = 1");
    tree("half an emoji", "a = '" + QString(QChar(0xd83d)) + "'");
    tree("escaped half of an emoji", "a = '\\ud83d'");
    tree("doubtful code", "a = '\\d' is 1");
    tree("very long integer", "a = 0x" + QString("f").repeated(5000));
    tree("other encoding named", "# coding: latin-1\na = 'é'");
    QTest::newRow("error behind CR LF") << "a = 1\r\n😀 = 1" << 2 << 0;
    QTest::newRow("error behind an emoji") << "a = 1\n'😀é' 1 1" << 2 << 6;
    QTest::newRow("zero character") << QString("a = 1") + QChar(0) << 0 << 0;
    QTest::newRow("too deep") << QString("-").repeated(100'000) + "1" << 0 << 0;
  }

  void difficult_sources_get_an_answer() {
    QFETCH(QString, source);
    QFETCH(int, lineno);
    QFETCH(int, column);
    const Result<ParsedSource> parsed = parse_python(source);
    QVERIFY2(parsed, parsed ? "" : qPrintable(parsed.error().english));
    QCOMPARE(parsed->module.has_value(), lineno < 0);
    if (parsed->module) return;
    QCOMPARE(parsed->error.lineno.value_or(0), lineno);
    QCOMPARE(parsed->error.column, column);
    QVERIFY(!parsed->error.message.isEmpty());
  }

  void code_is_made_anew_as_python_does() {
    const QString source = R"(
x>5 and name=='abc'
a<b <= c
obj . ready
check( x )
not flag
x in (1,2,)
x in {1, 2}
x>-1
len(items)>=3 or items is None
a [0]>1
)"  // moc would lose the class over these quotes
                           "f'{a!r:>{b}} é😀' != u\"'\"\n"
                           R"(def f(a,*,b = 1):
  return lambda:(yield)
)";
    const QByteArray expected = run_python(R"(
import ast, sys
def walk(node):
    if hasattr(node, "lineno"): print(ast.unparse(node))
    for child in ast.iter_child_nodes(node): walk(child)
walk(ast.parse(sys.stdin.read()))
)",
                                           source.toUtf8());
    QString found;
    for (const SyntaxNode& node : module_of(source).walk())
      if (node.lineno() > 0) found += *unparse(node) + '\n';
    QCOMPARE(found, QString::fromUtf8(expected));

    QVERIFY(!unparse(module_of("a" + QString(".b").repeated(5'000))));
    QCOMPARE(*unparse(module_of("a=1")), "a = 1");
  }

  void the_last_beginning_line_counts() {
    const QString start = "def f():\n" + QString("  a = 1\n").repeated(7);
    const std::pair<QString, int> cases[] = {{start + "  a = '''\n\n'''\n", 9},
                                             {start + "  f(\n    1,\n    2)\n", 11}};
    for (const auto& [source, line] : cases) {
      const SyntaxNode function = *module_of(source).child(Field::body);
      QCOMPARE(max_lineno_in_node(function), line);
      QCOMPARE(max_lineno_in_node(*function.child(Field::args)), -1);
    }
  }

  void no_file_of_a_project_is_run() {
    const QTemporaryDir project;
    const QString proof = project.filePath("proof");
    for (const char* name : {"ast.py", "struct.py", "sitecustomize.py"})
      QVERIFY(write_file(project.filePath(name), "open('" + proof.toUtf8() + "', 'w')"));
    const QString folder = QDir::currentPath();
    QDir::setCurrent(project.path());
    qputenv("PYTHONPATH", project.path().toUtf8());
    const auto restore = qScopeGuard([&folder] {
      QDir::setCurrent(folder);
      qunsetenv("PYTHONPATH");
    });
    set_python_interpreter(debian_python);  // a new process
    QCOMPARE(module_of("import ast").walk().size(), 3);
    QVERIFY(!QFileInfo::exists(proof));
  }

  void python_can_end_and_be_missing() {
    const QTemporaryDir folder;
    const QString python = folder.filePath("python");
    const QString number = folder.filePath("number");
    const QString script = "#!/bin/sh\necho $$ > " + number + "\nexec /usr/bin/python3 \"$@\"\n";
    QVERIFY(write_file(python, script.toUtf8()));
    QVERIFY(QFile::setPermissions(python, QFile::ReadOwner | QFile::ExeOwner));
    set_python_interpreter(python);
    for (int round = 0; round < 3; ++round) {
      QCOMPARE(module_of("a = 1").kind(), Kind::Module);
      QCOMPARE(::kill(read_file(number)->trimmed().toInt(), SIGKILL), 0);
    }

    for (const QString& other : {folder.filePath("missing"), QString("/bin/false")}) {
      set_python_interpreter(other);
      const Result<ParsedSource> parsed = parse_python("a = 1");
      QVERIFY(!parsed);
      QVERIFY(parsed.error().english.contains(other));
    }
    set_python_interpreter(debian_python);
    QVERIFY(parse_python("a = 1"));
  }

  void many_threads_ask_at_once() {
    constexpr int count = 50;
    QSet<int> answered;
    for (int i = 0; i < count; ++i) {
      in_background(
          this, [i] { return parse_python(QString("\n").repeated(i) + "a = 1"); },
          [i, &answered](const Result<ParsedSource>& source) {
            if (source && max_lineno_in_node(*source->module) == i + 1) answered += i;
          });
    }
    QTRY_COMPARE(answered.size(), count);
  }
};

const AddTest<PythonSyntaxTest> add("python_syntax_test");
#include "python_syntax_test.moc"
