#include "analysis/definitions/find_definition.h"
#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// Prints the path of each file that Python can read; below it, for names that are used there, the
// line, the column, the name, and the lines that define it in the scope which Python's own symbol
// table tells. "import" is one of them where another file may have the definition.
constexpr const char* scopes_script = R"(
import ast, random, symtable, sys, warnings
warnings.simplefilter("ignore")
sys.setrecursionlimit(10000)
comprehensions = ast.ListComp, ast.SetComp, ast.DictComp, ast.GeneratorExp

class Scope:
    def __init__(self, table, around=None):
        self.table, self.around, self.lines = table, around, {}
        self.children = iter(table.get_children())

    def owner(self, name):
        if name.startswith("__"): return Scope(self.table)  # a class may know it by another name
        symbol, scope = self.table.lookup(name), self
        if symbol.is_global():
            while scope.around: scope = scope.around
        while symbol.is_free():
            scope = scope.around
            if scope.table.get_type() != "class" and name in scope.table.get_identifiers():
                symbol = scope.table.lookup(name)
        return scope

class Names(ast.NodeVisitor):
    def __init__(self, table):
        self.scope, self.used = Scope(table), []
        self.module = self.scope

    def define(self, name, line):
        self.scope.owner(name).lines.setdefault(name, []).append(line)

    def visit_all(self, *parts):
        for part in parts:
            for node in part if isinstance(part, list) else [part]:
                if node: self.visit(node)

    def inside(self, *parts):
        self.scope = Scope(next(self.scope.children), self.scope)
        self.visit_all(*parts)
        self.scope = self.scope.around

    def visit(self, node):
        match node:
            case ast.Name(id=name, ctx=context):
                if isinstance(context, ast.Store): self.define(name, node.lineno)
                if isinstance(context, ast.Load): self.used.append((node, self.scope))
            case ast.arg(arg=name): self.define(name, node.lineno)
            case ast.Import(names=names) | ast.ImportFrom(names=names):
                for alias in names:
                    if alias.name != "*":
                        name = alias.asname or alias.name.split(".")[0]
                        self.define(name, alias.lineno)
                        self.define(name, "import")
            case ast.ClassDef():
                self.define(node.name, node.lineno)
                self.visit_all(node.bases, node.keywords, node.decorator_list)
                self.inside(node.body)
            case ast.FunctionDef() | ast.AsyncFunctionDef() | ast.Lambda():
                args = node.args
                given = args.posonlyargs + args.args + [args.vararg, args.kwarg] + args.kwonlyargs
                self.visit_all(args.defaults, args.kw_defaults)
                if not isinstance(node, ast.Lambda):
                    self.define(node.name, node.lineno)
                    self.visit_all([arg and arg.annotation for arg in given], node.returns,
                                   node.decorator_list)
                self.inside(given, node.body)
            case ast.Try() | ast.TryStar():  # the order of the symbol table's children
                self.visit_all(node.body, node.orelse, node.handlers, node.finalbody)
            case _ if isinstance(node, comprehensions):
                first, *others = node.generators
                self.visit(first.iter)
                elements = [node.key, node.value] if isinstance(node, ast.DictComp) else [node.elt]
                self.inside(first.target, first.ifs, others, elements)
            case _:
                if isinstance(node, (ast.ExceptHandler, ast.MatchAs, ast.MatchStar)) and node.name:
                    self.define(node.name, node.lineno)
                if isinstance(node, ast.MatchMapping) and node.rest:
                    self.define(node.rest, node.lineno)
                self.generic_visit(node)

random.seed(1)
at_most = int(sys.argv[1])
for path in sys.argv[2:]:
    try:
        text = open(path, encoding="utf-8").read()
        table, tree = symtable.symtable(text, path, "exec"), ast.parse(text)
    except (SyntaxError, UnicodeDecodeError, ValueError, RecursionError):
        continue
    # Names that only other files or nobody can tell, and lines that are counted in another way.
    if "import *" in text or "import annotations" in text or "\f" in text: continue
    names = Names(table)
    names.visit(tree)
    print(path)
    text_lines = text.split("\n")
    for node, scope in random.sample(names.used, min(at_most, len(names.used))):
        line = text_lines[node.lineno - 1].encode()
        name = line[node.col_offset:node.end_col_offset].decode(errors="replace")
        # In f-strings Python may give wrong columns. Here self leads to its class.
        if name != node.id or name == "self" or name.startswith("__"): continue
        if name in path: continue  # a module that imports itself
        column = len(line[:node.col_offset].decode().encode("utf-16-le")) // 2
        lines = scope.owner(name).lines.get(name, [])
        if scope.table.get_type() == "class":  # which has its names only after their definitions
            lines = lines + names.module.lines.get(name, [])
        print("", node.lineno, column, name, *lines)
)";

}  // namespace

class PythonScopesTest : public QObject {
  Q_OBJECT
 private slots:
  void names_lead_into_the_scope_that_python_tells() {
    set_python_interpreter("/usr/bin/python3");
    const QString at_most = qEnvironmentVariable("DROMBLE_NAMES", "100");
    const QByteArray answer = run_python(scopes_script, {}, QStringList(at_most) + python_files());
    QString path, text;
    QStringList differences;
    int names = 0;
    for (const QString& row : QString::fromUtf8(answer).split('\n', Qt::SkipEmptyParts)) {
      if (!row.startsWith(' ')) {
        path = row;
        text = *read_text(path);
        continue;
      }
      const QStringList fields = row.sliced(1).split(' ');
      const QStringList expected = fields.sliced(3);
      const std::optional<DefinitionPlace> place =
          *find_pointed_definition({path, text, fields[0].toInt(), fields[1].toInt(), {}});
      ++names;
      const QString found = !place                     ? QString()
                            : place->file_path == path ? QString::number(place->line)
                                                       : "import";
      if (place ? expected.contains(found) : expected.isEmpty()) continue;
      differences += QString("%1:%2: found %3").arg(path, row, found);
    }
    qInfo("%s\n%lld of %d names lead elsewhere.", qPrintable(differences.join('\n')),
          differences.size(), names);
    QVERIFY(names > 1000);
    QCOMPARE(differences.size(), 0);
  }
};

const AddTest<PythonScopesTest> add("python_scopes_test");
#include "python_scopes_test.moc"
