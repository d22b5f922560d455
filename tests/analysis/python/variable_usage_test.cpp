#include "analysis/python/variable_usage.h"

#include "base/python_text.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// Prints the path of each file that Python can read; below it, for each line what is recorded, and
// at last the lines on which one of the names in the first argument changes.
constexpr const char* usage_script = R"(
import ast, builtins, sys, warnings
warnings.simplefilter("ignore")
sys.setrecursionlimit(10000)

uncalled = {name for name in dir(builtins) if name[0].islower()}
uncalled -= {"aiter", "anext", "copyright", "credits", "exit", "license", "quit"}
uncalled |= set("append endswith group lstrip match split startswith strip".split())

def owners(node):
    match node:
        case ast.Name(id=name): return [name]
        case ast.Attribute(value=value, attr=name): return ([name] + owners(value))[::-1]
    return []

def defined(target):
    match target:
        case ast.Name(id=name) | ast.Starred(value=ast.Name(id=name)): return [name]
        case ast.Attribute(value=value, attr=name): return [" ".join(owners(value)) + "." + name]
        case ast.Tuple(elts=elts) | ast.List(elts=elts): return sum(map(defined, elts), [])
    return []

def called(function):
    match function:
        case ast.Name(id=name): return ["call " + name]
        case ast.Attribute(attr=name): return ["call ." + name]
    return []

def handler(argument):
    match argument:
        case ast.Call(func=ast.Name(id="partial"), args=[ast.Name() as f, *_]): return called(f)
        case ast.Call(func=ast.Name(id="partial"), args=[ast.Attribute(value=ast.Name()) as f, *_]):
            return called(f)
    return called(argument)

def records(node):
    match node:
        case ast.Import(names=names):
            return [f"import {n.name} {n.asname} ''" for n in names]
        case ast.ImportFrom(names=names, module=module):
            return [f"import {n.name} {n.asname} {module}" for n in names]
        case ast.FunctionDef(name=name, end_lineno=end, args=arguments):
            return [" ".join(["def", name, str(end)] + [a.arg for a in arguments.args])]
        case ast.ClassDef(name=name, end_lineno=end):
            return [f"class {name} {end}"]
        case ast.Assign(targets=targets):
            return ["defi " + ", ".join(sum(map(defined, targets), []))]
        case ast.For(target=target) | ast.AugAssign(target=ast.Name() as target):
            return ["defi " + ", ".join(defined(target))]
        case ast.Call(func=ast.Name(id=name) | ast.Attribute(attr=name)) if name in uncalled:
            return []
        case ast.Call(func=ast.Attribute(attr="connect"), args=arguments):
            return ["call .connect"] + sum(map(handler, arguments), [])
        case ast.Call(func=function):
            return called(function)
    return []

def changed(node):
    match node:
        case ast.Assign(targets=targets):
            for target in targets:
                match target:
                    case ast.Tuple(elts=elts): yield from elts
                    case ast.Subscript(value=value): yield value
                    case _: yield target
        case ast.AugAssign(target=target): yield target
        case ast.Delete(targets=targets):
            yield from (t.value for t in targets if isinstance(t, ast.Subscript))
        case ast.Call(func=ast.Attribute(value=value)): yield value

class Visitor(ast.NodeVisitor):
    def __init__(self):
        self.lines, self.changes = {}, []
    def visit(self, node):
        if found := records(node):
            self.lines.setdefault(getattr(node, "func", node).lineno, []).extend(found)
        for place in changed(node):
            if isinstance(place, ast.Name) and place.id in followed:
                self.changes.append(node.lineno)
        self.generic_visit(node)

followed = sys.argv[1].split()
for path in sys.argv[2:]:
    try:
        tree = ast.parse(open(path, encoding="utf-8").read())
    except (SyntaxError, ValueError):
        continue
    visitor = Visitor()
    visitor.visit(tree)
    print(path)
    for line, found in sorted(visitor.lines.items()):
        print("", line, "; ".join(found))
    print(" changes", *visitor.changes)
)";

// As the script writes them.
QString written(const LineImport& import) {
  const QString module = import.module.value_or("None");
  return "import " + import.name + ' ' + import.alias.value_or("None") + ' ' +
         (module.isEmpty() ? "''" : module);
}

QString written(const LineFunction& function) {
  return (QStringList{"def", function.name, QString::number(function.end_lineno)} +
          function.parameters)
      .join(' ');
}

QString written(const LineClass& created) {
  return QString("class %1 %2").arg(created.name).arg(created.end_lineno);
}

QString written(const LineDefinition& definition) {
  QStringList names;
  for (const DefinedName& defined : definition.names) {
    const bool is_attribute = defined.kind == DefinedName::Kind::Attr;
    names += is_attribute ? defined.owners.join(' ') + '.' + defined.name : defined.name;
  }
  return "defi " + names.join(", ");
}

QString written(const LineCall& call) {
  return (call.is_attribute ? "call ." : "call ") + call.name;
}

QStringList written(const VariableUsageAnalyzer& usage) {
  QStringList lines;
  for (const auto& [line, records] : usage.list_of_info_lists.asKeyValueRange()) {
    QStringList texts;
    for (const UsageRecord& record : records)
      texts += std::visit([](const auto& content) { return written(content); }, record);
    lines += QString(" %1 %2").arg(line).arg(texts.join("; "));
  }
  return lines;
}

}  // namespace

class VariableUsageTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() { set_python_interpreter("/usr/bin/python3"); }

  void agrees_with_python() {
    const QString followed = "self x a b d i s line lines result data args items names";
    const QByteArray answer = run_python(usage_script, {}, QStringList(followed) + python_files());
    const QStringList expected = QString::fromUtf8(answer).split('\n', Qt::SkipEmptyParts);
    QStringList found;
    qsizetype files = 0, changes = 0;
    for (const QString& path : expected) {
      if (path.startsWith(' ')) continue;
      const QStringList lines = read_code_lines(path);
      found += path;
      found += written(*analyze_file_variables(lines));
      QString changed = " changes";
      for (const int line : *find_variable_changes(lines, followed.split(' '))) {
        changed += QString(" %1").arg(line);
        ++changes;
      }
      found += changed;
      ++files;
    }
    for (qsizetype i = 0; i < std::max(found.size(), expected.size()); ++i)
      if (found.value(i) != expected.value(i))
        QFAIL(qPrintable("found:  " + found.value(i) + "\nPython: " + expected.value(i)));
    QVERIFY(expected.size() > 3'000 && changes > 500);
    qInfo("Compared %lld files, %lld lines with records, %lld changes.", files,
          expected.size() - 2 * files, changes);
  }

  void handlers_count_as_called() {
    const std::pair<const char*, const char*> cases[] = {
        {"self.b.clicked.connect(self.on_click)", "call .connect; call .on_click"},
        {"t.connect(partial(self.step, 2))", "call .connect; call .step; call partial"},
        {"t.connect(partial(step), self.a.b)", "call .connect; call step; call .b; call partial"},
        {"t.connect(partial(self.a.step), partial())", "call .connect; call partial; call partial"},
        {"t.connect(functools.partial(f))", "call .connect; call .partial"},
        {"t.connect(lambda: self.redraw(), slot=f)", "call .connect; call .redraw"},
        {"t.connect(print, 'a', b[0])", "call .connect; call print"},
        {"connect(f)", "call connect"},
    };
    for (const auto& [code, records] : cases)
      QCOMPARE(written(*analyze_file_variables({code})), QStringList(QString(" 1 ") + records));
  }

  void functions_and_classes_are_listed() {
    const VariableUsageAnalyzer usage = *analyze_file_variables(
        file_lines("@a\nclass A:\n  def f(self): pass\n  class B:\n    def g(self): pass\n"));
    QCOMPARE(usage.class_lines, QList<int>({2, 4}));
    QCOMPARE(usage.class_names, QStringList({"A", "B"}));
    QCOMPARE(usage.def_lines, QList<int>({3, 5}));
    QCOMPARE(usage.def_names, QStringList({"f", "g"}));
  }

  void unfinished_files_are_read_as_far_as_possible() {
    struct Row {
      QString code;
      QList<qsizetype> error_lines;
      int end_lineno;
      QString usage;
      QList<int> changes;  // of a
    };
    const QString bad = "b = = 1\na = 2\n";
    const Row rows[] = {
        {"", {}, 0, "", {}},
        {"a = 1\na = = 2\na = 3\n", {1}, 3, " 1 defi a 3 defi a", {1, 3}},
        {"a = 1\ndef f(a):", {1}, 2, " 1 defi a", {1}},
        {bad.repeated(6),
         {0, 2, 4, 6, 8},
         10,
         " 2 defi a 4 defi a 6 defi a 8 defi a 10 defi a",
         {2, 4, 6, 8, 10}},
        {"a = 1\n" + QString("-").repeated(100'000) + "1\n", {}, -1, "", {}},
    };
    for (const Row& row : rows) {
      const QStringList lines = file_lines(row.code);
      const VariableUsageAnalyzer usage = *analyze_file_variables(lines);
      QCOMPARE(usage.error_lines_no, row.error_lines);
      QCOMPARE(usage.end_lineno_of_parsed_ast, row.end_lineno);
      QCOMPARE(written(usage).join(""), row.usage);
      QCOMPARE(*find_variable_changes(lines, {"a"}), row.changes);
    }
  }

  void missing_python_is_an_error() {
    set_python_interpreter("/nowhere/python3");
    QVERIFY(!analyze_file_variables({"a = 1\n"}));
    QVERIFY(!find_variable_changes({"a = 1\n"}, {"a"}));
    set_python_interpreter("/usr/bin/python3");
  }
};

const AddTest<VariableUsageTest> add("variable_usage_test");
#include "variable_usage_test.moc"
