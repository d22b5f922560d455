#include "canvas/document/line_names.h"

#include "base/files.h"
#include "canvas/document/canvas_document.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// Prints the path of each file that Python can read, and below it what the file creates, each with
// a line of its statement.
constexpr const char* names_script = R"(
import ast, io, sys, tokenize, warnings
warnings.simplefilter("ignore")

def owners(node):
    if isinstance(node, ast.Name):
        return [node.id]
    if isinstance(node, ast.Attribute):
        return ([node.attr] + owners(node.value))[::-1]
    return []

def names(node):
    match node:
        case ast.FunctionDef(name=name, args=a) | ast.AsyncFunctionDef(name=name, args=a):
            parameters = a.posonlyargs + a.args + [a.vararg] + a.kwonlyargs + [a.kwarg]
            yield " ".join(["def", name] + [p.arg for p in parameters if p])
        case ast.ClassDef(name=name):
            yield "class " + name
        case ast.Import(names=imported):
            for n in imported:
                yield f"{n.name} as {n.asname or n.name.split('.')[0]} from {n.name}"
        case ast.ImportFrom(names=imported, module=module, level=level):
            for n in imported:
                yield f"{n.name} as {n.asname or n.name} from {'.' * level}{module or ''}"
        case ast.Name(ctx=ast.Store(), id=name):
            yield name
        case ast.Attribute(ctx=ast.Store()):
            yield f"{' '.join(owners(node.value))}.{node.attr}"
        case ast.ExceptHandler(name=str(name)) | ast.MatchAs(name=str(name)):
            yield name
        case ast.MatchStar(name=str(name)) | ast.MatchMapping(rest=str(name)):
            yield name

def is_left_out(node, parent):
    return (isinstance(node, ast.JoinedStr)
            or isinstance(parent, ast.comprehension) and node is parent.target
            or isinstance(parent, ast.AugAssign) and isinstance(node, ast.Attribute)
            and node is parent.target)

# Python 3.12 allows a field to go on in the next line, which is not known here.
def has_long_field(source):
    beginnings = []
    for kind, string, start, end, _ in tokenize.generate_tokens(io.StringIO(source).readline):
        if tokenize.tok_name[kind] == "FSTRING_START":
            beginnings.append(start)
        elif tokenize.tok_name[kind] == "FSTRING_END" and beginnings.pop()[0] < end[0]:
            if len(string) == 1:
                return True

for path in sys.argv[1:]:
    try:
        source = open(path, encoding="utf-8").read()
        nodes = [ast.parse(source)]
        if has_long_field(source):
            continue
    except (SyntaxError, ValueError):
        continue
    print(path)
    while nodes:
        node = nodes.pop()
        for name in names(node):
            print("", node.lineno, name)
        nodes += [n for n in ast.iter_child_nodes(node) if not is_left_out(n, node)]
)";

// As the script writes them.
QStringList written(const LineNames& names) {
  QStringList all;
  for (const CreatedFunction& function : names.func_creat)
    all += (QStringList{"def", function.name} + function.parameters).join(' ');
  for (const CreatedClass& created : names.class_creat) all += "class " + created.name;
  for (const DefinedName& defined : names.defind_args) {
    const bool is_attribute = defined.kind == DefinedName::Kind::Attr;
    all += is_attribute ? defined.owners.join(' ') + "." + defined.name : defined.name;
  }
  for (const ImportedName& import : names.import_creat)
    all += import.name + " as " + import.bound_name + " from " + import.module;
  return all;
}

}  // namespace

class LineNamesTest : public QObject {
  Q_OBJECT

 private slots:
  void a_line_creates_the_names_of_its_statements() {
    struct Row {
      const char* code;
      const char* names;  // of the first line
    };
    static constexpr Row rows[] = {
        {"def f(self, a, /, b: int = g(1, c=2), *d, e=lambda x=1, y=2: x, **h) -> {i: 1}:\n  j = 1",
         "def f self a b d e h"},
        {"async def f(  # (\n  a,\n  *, b): c = d = 1; e = 2", "def f a b, c, d, e"},
        {"class A(B, metaclass=C):", "class A"},
        {"a = b = 1; c: d = 2; e += f == g; h: i", "a, b, c, e, h"},
        {"a, (b, [*c]), self.d, e[0], = f(g=1)", "a, b, c, self.d"},
        {"self.a.b.c = f().d = e[0].f.g = h.i[j].k = 1", "a self b.c, .d, f.g, .k"},
        {"self.a += 1; a[b] = 1; f(a).b -= 1; self.c: int = 1", "self.c"},
        {"a = lambda b=1, c={1: 2}: b == c; d = 1", "a, d"},
        {"print(a := 1, b=(c := 2), *[d for d in e])", "a, c"},
        {"a == b; a <= b; a != b; f(a=1); f(lambda: b); return_ = '''c = 1\n d = '''", "return_"},
        {"if a == b: c = 1; d = 2", "c, d"},
        {"while a[b:c]: d = 1", "d"},
        {"if lambda: a: b = 1", "b"},
        {"for a, (b.c, *d) in e: f = 1", "a, b.c, d, f"},
        {"with a as b, c(d) as (e, f.g), h: i = 1", "b, e, f.g, i"},
        {"type A = b; type C[D] = e; type = f; type in [g]", "A, C, type"},
        {"with (a as b,\n  c as d,\n):", "b, d"},
        {"with (a, b) as c:", "c"},
        {"except (A, B) as c: d = 1", "c, d"},
        {"except* A as b:", "b"},
        {"case A(b=1, c=d) | e.f() | [_, *g] | {'h': None, **i} as j if k: l = 1", "d, g, i, j, l"},
        {"match = case, a = 1; match: int; case[a:b] = 1", "match, case, a, match"},
        {"import a.b, c.d as e, f", "a.b as a from a.b, c.d as e from c.d, f as f from f"},
        {"from .. a.b import (  # c\n  d,\n  e as f,\n); g = 1",
         "g, d as d from ..a.b, e as f from ..a.b"},
        {"from . import *", "* as * from ."},
        {"", ""},
        // Still being typed.
        {"a = ", "a"},
        {"a = f(b, [\ndef c(): d = 1", "a"},
        {"def f(a, b=", "def f a b"},
        {"from a import (b, c", "b as b from a, c as c from a"},
        {"for a", "a"},
        {"a = 'b; c = 1", "a"},
        {") = ]; = ; , = a; def; class; import; from; with; case :; lambda; (", "case"},
    };
    for (const Row& row : rows) {
      const CanvasDocument document(row.code);
      const LinePtr line = document.get_item_line_by_lineno_in_pyfile(1);
      const QString names = line ? written(names_of_line(document, *line)).join(", ") : QString();
      QCOMPARE(QString("%1 -> %2").arg(row.code, names),
               QString("%1 -> %2").arg(row.code, row.names));
    }
  }

  void both_lines_of_a_header_have_its_names() {
    const CanvasDocument document("a = 1\nclass A:\n  def f(\n    b=1):\n    c = 1\n");
    const auto names = [&](int number) {
      return names_of_line(document, *document.get_item_line_by_lineno_in_pyfile(number));
    };
    const QList<HousePtr> houses = document.get_all_flow_house_from_canvas_scene();
    QVERIFY(names_of_line(document, *houses[0]->name_line()) == names(2));
    QVERIFY(names_of_line(document, *houses[1]->name_line()) == names(3));
    QVERIFY(names(2).class_creat == QList{CreatedClass({"A", 2})});
    QVERIFY(names(3).func_creat == QList{CreatedFunction({"f", 3, {"b"}})});
    QVERIFY(names(4) == LineNames());  // continues the header
    QVERIFY(names(0) == LineNames());  // the canvas's own
  }

  void agrees_with_python() {
    const QByteArray expected = run_python(names_script, {}, python_files());
    QVERIFY(expected.count("\n ") > 3'000);
    qsizetype files = 0;
    for (QStringList lines = QString::fromUtf8(expected).split('\n'); lines.size() > 1; ++files) {
      const auto end = std::find_if(lines.begin() + 1, lines.end(),
                                    [](const QString& line) { return !line.startsWith(' '); });
      compare(lines[0], QStringList(lines.begin() + 1, end));
      if (QTest::currentTestFailed()) return;
      lines.erase(lines.begin(), end);
    }
    qInfo("Compared %lld files, %lld names.", files, qsizetype(expected.count("\n ")));
  }

 private:
  void compare(const QString& path, const QStringList& python_names) {
    const CanvasDocument document(*decode_utf8(*read_file(path)));
    QStringList expected;
    for (const QString& name : python_names) {
      int number = name.section(' ', 1, 1).toInt();
      while (document.get_item_line_by_lineno_in_pyfile(number)->lexer_state().is_open()) --number;
      expected += QString("%1:%2: %3").arg(path).arg(number).arg(name.section(' ', 2));
    }
    QStringList found;
    for (const LinePtr& line : document.item_line_list_as_codelineno()) {
      for (const QString& name : written(names_of_line(document, *line))) {
        // Python's names are normalized.
        found += QString("%1:%2: %3")
                     .arg(path)
                     .arg(line->codelineno_with_comment())
                     .arg(name.normalized(QString::NormalizationForm_KC));
      }
    }
    expected.sort();
    found.sort();
    for (qsizetype i = 0; i < std::max(found.size(), expected.size()); ++i)
      QCOMPARE(found.value(i), expected.value(i));
  }
};

const AddTest<LineNamesTest> add("line_names_test");
#include "line_names_test.moc"
