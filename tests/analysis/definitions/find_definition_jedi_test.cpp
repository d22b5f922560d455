#include "analysis/definitions/find_definition.h"
#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

// Looks up names that are used in the Python files of some folders: as many as asked for, at random
// places where jedi finds a definition in a Python file, or else all. Writes for each the project,
// the file, line and column, and then each place of a definition, with tabs between them.
constexpr const char* ask_jedi = R"(
import ast, functools, itertools, random, sys
from pathlib import Path
import jedi
from jedi.api.environment import InterpreterEnvironment

seed, count = int(sys.argv[1]), int(sys.argv[2])
# Tests, and what not every machine has or setuptools replaces.
left_out = {"test", "tests", "distutils", "ensurepip", "idlelib", "lib2to3", "tkinter", "venv"}
files = [path for folder in sys.argv[3:] for path in sorted(Path(folder).rglob("*.py"))
         if not left_out.intersection(path.parts)]

def project_of(path):
    return next(folder for folder in path.parents if not (folder / "__init__.py").exists())

@functools.cache
def names_in(path):
    names = []
    text = path.read_text()
    lines = text.split("\n")
    for node in ast.walk(ast.parse(text)):
        if isinstance(node, (ast.Name, ast.Attribute)) and isinstance(node.ctx, ast.Load):
            name = node.id if isinstance(node, ast.Name) else node.attr
            line = lines[node.end_lineno - 1]
            column = len(line.encode()[:node.end_col_offset].decode()) - len(name)
            # Here self leads to its class. In f-strings Python may give wrong columns.
            if name != "self" and line.startswith(name, column):
                names.append((path, node.end_lineno, column + len(name) // 2, line))
    return names

def random_names():
    choice = random.Random(seed)
    sizes = [path.stat().st_size for path in files]
    while True:
        names = names_in(choice.choices(files, sizes)[0])
        if names: yield choice.choice(names)

def answers(names):
    environment = InterpreterEnvironment()
    for path, line_no, column, line in names:
        script = jedi.Script(path=path, project=jedi.Project(project_of(path)),
                             environment=environment)
        try:
            found = script.goto(line_no, column, follow_imports=True)
        except Exception:  # an error of jedi's own, in code that is hard to follow
            continue
        places = [f"{place.module_path}:{place.line}" for place in found
                  if place.line and place.module_path and place.module_path.suffix == ".py"]
        if places or not count:
            units = len(line[:column].encode("utf-16-le")) // 2
            yield project_of(path), path, line_no, units, *places

names = random_names() if count else itertools.chain.from_iterable(map(names_in, files))
for answer in itertools.islice(answers(names), count or None):
    print(*answer, sep="\t")
)";

struct Comparison {
  qsizetype names = 0;
  QStringList differences;
};

Comparison compare_with_jedi(const QStringList& folders, const QString& seed = "0",
                             const QString& count = "0") {
  const QString answers =
      QString::fromUtf8(run_python(ask_jedi, {}, QStringList{seed, count} + folders));
  Comparison comparison;
  for (const QString& answer : answers.split('\n', Qt::SkipEmptyParts)) {
    const QStringList fields = answer.split('\t');
    const QStringList expected = fields.sliced(4);
    const PointedName name{.file_path = fields[1],
                           .text = *read_text(fields[1]),
                           .line_no = fields[2].toInt(),
                           .column = fields[3].toInt(),
                           .folder_path = fields[0]};
    const std::optional<DefinitionPlace> place = *find_pointed_definition(name);
    const QString found = place ? QString("%1:%2").arg(place->file_path).arg(place->line) : "";
    ++comparison.names;
    if (place ? expected.contains(found) : expected.isEmpty()) continue;
    QString line = name.text.split('\n')[name.line_no - 1];
    line.insert(name.column, '^');
    comparison.differences += QString("%1:%2: %3\n  found %4\n  jedi  %5")
                                  .arg(name.file_path)
                                  .arg(name.line_no)
                                  .arg(line.trimmed(), found, expected.join(", "));
  }
  qInfo("%s\n%lld of %lld names lead elsewhere than with jedi.",
        qPrintable(comparison.differences.join('\n')), comparison.differences.size(),
        comparison.names);
  return comparison;
}

struct ProjectFile {
  const char* path;
  const char* text;
};

constexpr ProjectFile project_files[] = {
    {"main.py", R"(
import json
from collections import OrderedDict as Sorted
from shop import Order, total
from shop.stock import *
from shop.tools import Box, build as make

LIMIT = 10

def main(name, count=2):
    order = Order(name)
    order.add(count)
    box = Box()
    box.close()
    make(name)
    for item in order.items:
        print(item, total(order), len(name))
    with open(name) as file:
        json.dump(Sorted(), file)
    return reserve(LIMIT), SHELVES

if __name__ == "__main__":
    main("a")
)"},
    {"shop/__init__.py", R"(
from .order import Order, total
)"},
    {"shop/order.py", R"(
from . import stock
from .stock import Shelf

class Order(Shelf):
    kind = "order"

    def __init__(self, name):
        self.name = name
        self.items = []

    def add(self, count):
        self.check()
        self.items.append(count)
        return self.name, self.kind

def total(order):
    def price(item):
        return item * factor
    factor = 3
    return sum(price(item) for item in order)
)"},
    {"shop/stock.py", R"(
from shop import order
from shop.tools import *

SHELVES = 4

class Shelf:
    def check(self):
        return build(SHELVES)

def reserve(count):
    try:
        shelf = Shelf()
        return shelf.check()
    except ValueError as error:
        return error
)"},
    {"shop/tools.py", R"(
class Box:
    def close(self):
        return Box

def build(name):
    box = Box()
    return box
)"},
};

}  // namespace

class FindDefinitionJediTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    set_python_interpreter("/usr/bin/python3");
    qputenv("PYTHONHASHSEED", "0");  // jedi's answers depend on it
  }

  void every_name_of_a_project_leads_to_its_definition() {
    const QTemporaryDir folder;
    QVERIFY(QDir(folder.path()).mkdir("shop"));
    for (const ProjectFile& file : project_files)
      QVERIFY(write_file(folder.filePath(file.path), file.text));
    const Comparison comparison = compare_with_jedi({folder.path()});
    QVERIFY(comparison.names > 0);
    QCOMPARE(comparison.differences.size(), 0);
  }

  // Another sample: DROMBLE_JEDI_SEED=2 DROMBLE_JEDI_COUNT=500
  void most_names_that_others_use_lead_to_their_definitions() {
    const QString packages = "/usr/lib/python3/dist-packages/";
    const Comparison comparison = compare_with_jedi(
        {python_library(), packages + "cryptography", packages + "jedi", packages + "parso"},
        qEnvironmentVariable("DROMBLE_JEDI_SEED", "1"),
        qEnvironmentVariable("DROMBLE_JEDI_COUNT", "60"));
    QVERIFY(comparison.names > 0);
    QVERIFY(comparison.differences.size() < 0.15 * comparison.names);
  }
};

const AddTest<FindDefinitionJediTest> add("find_definition_jedi_test");
#include "find_definition_jedi_test.moc"
