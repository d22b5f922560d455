#include "analysis/definitions/find_definition.h"

#include <sys/stat.h>

#include <QTemporaryDir>

#include "analysis/python/python_syntax.h"
#include "base/files.h"
#include "python.h"
#include "python_files.h"
#include "test_registry.h"

namespace {

struct ProjectFile {
  const char* path;
  const char* text;
};

// What the files in the tables below import from.
constexpr ProjectFile project_files[] = {
    {"tools.py",
     "def build(name):\n  return name\n\nclass Box:\n  def __init__(self):\n"
     "    self.size = 1\n  def close(self):\n    pass\n\nlimit = 3\n"},
    {"pkg/__init__.py", "from .models import User\nfrom . import models\nversion = 1\n"},
    {"pkg/models.py",
     "class Base:\n  def save(self):\n    pass\n\nclass User(Base):\n"
     "  def create(self):\n    pass\n"},
    // These import from one another and never have what is looked for.
    {"ring_a.py",
     "from ring_b import *\nfrom ring_b import x, missing, lost as gone\nclass A(B): pass\n"},
    {"ring_b.py",
     "from ring_a import *\nfrom ring_a import x, missing, gone as lost\nclass B(A): pass\n"},
    {"broken.py", "def first():\n  pass\nx = = 1\ndef found():\n  y = 1\n  return (\n"},
    {"run_me.py", "open('was_run', 'w')\n"},
    {"danger/__init__.py", "open('was_run', 'w')\n"},
    {"danger/inner.py", "def safe(): pass\n"},
};

// One for the user and one for a virtual environment.
constexpr const char* install_packages = R"(
import site, sys, venv
from pathlib import Path
folder = Path(sys.argv[1])
venv.create(folder / "env", symlinks=True)
[env_packages] = folder.glob("env/lib/python3*/site-packages")
user_packages = Path(site.getusersitepackages())
user_packages.mkdir(parents=True)
(user_packages / "user_package.py").write_text("def f(): pass")
(env_packages / "env_package.py").write_text("def g(): pass")
)";

// Where the installed Python defines it: another line after each of its updates.
QString place_of_join() {
  const QByteArray text = *read_file(python_library() + "/posixpath.py");
  const QByteArray above = text.first(text.indexOf("\ndef join(") + 1);
  return python_library().section('/', -1) + QString("/posixpath.py:%1").arg(above.count('\n') + 1);
}

QString written(const DefinitionResult& result, const QString& folder) {
  if (!result) return result.error().english;
  if (!*result) return "nothing";
  const QString file = (*result)->file_path;
  return QString("%1:%2")
      .arg(file.startsWith(folder) ? file.sliced(folder.size() + 1) : file.section('/', -2))
      .arg((*result)->line);
}

}  // namespace

class FindDefinitionTest : public QObject {
  Q_OBJECT
 private slots:
  void initTestCase() {
    set_python_interpreter("/usr/bin/python3");
    QVERIFY(QDir(folder_.path()).mkdir("pkg") && QDir(folder_.path()).mkdir("danger"));
    for (const ProjectFile& file : project_files)
      QVERIFY(write_file(folder_.filePath(file.path), file.text));
  }

  // The name before the "|" leads there; "main.py" is the file itself.
  void a_pointed_name_leads_to_its_definition_data() {
    QTest::addColumn<QString>("code");
    QTest::addColumn<QString>("place");
    const auto row = [](const char* name, const char* code, const QString& place) {
      QTest::newRow(name) << code << place;
    };
    row("last assignment above", "def f():\n  a = 1\n  a = 2\n  print(a|)\n  a = 3\n", "main.py:3");
    row("value of its own line", "a = 1\na = a| + 1\n", "main.py:1");
    row("target of its own line", "a = 1\na| = a + 1\n", "main.py:2");
    row("not an assignment below", "a = 1\nprint(a|)\na = 2\n", "main.py:1");
    row("augmented assignment", "a = 1\na| += 1\n", "main.py:1");
    row("attribute that is counted up",
        "class A:\n  def f(self):\n    self.n += 1\n  def g(self):\n    self.n = 0\n"
        "  def h(self):\n    self.n| += 1\n",
        "main.py:5");
    row("one of several definitions", "if x:\n  def f(): pass\nelse:\n  def f|(): pass\n",
        "main.py:4");
    row("of the module, for a function", "n = 1\ndef f():\n  global n\n  n = 2\n  print(n|)\n",
        "main.py:1");
    row("loop", "def f():\n  for i in x:\n    print(i|)\n", "main.py:2");
    row("parameter", "def f(a, b=1):\n  return b|\n", "main.py:1");
    row("any parameter", "def f(*a, b=1, **c):\n  return c|\n", "main.py:1");
    row("parameter on its own line", "def f(a,\n      b):\n  return b|\n", "main.py:2");
    row("called parameter", "def a(): pass\ndef f(a):\n  a|()\n", "main.py:2");
    row("inner function first", "a = 1\ndef f():\n  a = 2\n  def g():\n    return a|\n",
        "main.py:3");
    row("of an async function", "async def f():\n  a = 1\n  return a|\na = 2\n", "main.py:2");
    row("not that of an async function", "async def f():\n  a = 1\na = 2\nprint(a|)\n",
        "main.py:3");
    row("with, except and comprehension",
        "def f():\n  with g() as a:\n    try: b\n    except E as e:\n      return [e|]\n",
        "main.py:4");
    row("comprehension", "print([i| for i in x])\n", "main.py:1");
    row("not that of a comprehension", "i = 1\na = [i for i in x]\nprint(i|)\n", "main.py:1");
    row("not that of a comprehension on its line", "i = 1\na = i|, [i for i in x]\n", "main.py:1");
    row("what a comprehension goes through", "i = 1\na = [\n  i\n  for i in i|]\n", "main.py:1");
    row("kept by a comprehension", "a = [\n  i\n  for x in y if (i := x)]\ni|\n", "main.py:3");
    row("lambda", "i = 1\na = f(i, lambda\n  i: i|)\n", "main.py:3");
    row("not that of a lambda", "i = 1\na = f(lambda i: i, i|)\n", "main.py:1");
    row("before its line ends", "a = 1\na = f(\n  a|)\n", "main.py:1");
    row("argument", "timeout = 1\ndef f(a, *,\n      timeout=2): pass\nf(1,\n  timeout|=timeout)\n",
        "main.py:3");
    row("value of an argument", "timeout = 1\ndef f(timeout): pass\nf(timeout=timeout|)\n",
        "main.py:1");
    row("argument of an unknown function", "timeout = 1\ng(timeout|=5)\n", "nothing");
    row("argument that the function does not name",
        "timeout = 1\ndef f(**a): pass\nf(timeout|=5)\n", "nothing");
    row("argument in an unfinished line", "timeout = 1\ndef f(timeout): pass\nf(timeout|=5\n",
        "nothing");
    row("type of a parameter with a value", "a = 1\ndef f(b: a| = 2): pass\n", "main.py:1");
    row("argument of any function", "def f(g, a): g(a|=1)\n", "nothing");
    row("argument of the own class",
        "class A:\n  def __init__(self, b): pass\n  def f(cls, b): cls(b|=1)\n", "main.py:2");
    row("unfinished last line of a function", "def f(a):\n  b = 1\n  print(a|\na = 1\n",
        "main.py:1");
    row("unfinished only line of a function", "a = 1\ndef f(a):\n  print(a|\n", "main.py:2");
    row("argument of a method",
        "class A:\n  def f(self, b): pass\n  def g(self, b): self.f(b|=1)\n", "main.py:2");
    row("argument of a class", "class A:\n  def __init__(self, b): pass\nb = A(b|=1)\n",
        "main.py:2");
    row("argument of a class by its fields", "@dataclass\nclass A:\n  b: int\nb = A(b|=1)\n",
        "main.py:3");
    row("argument of a class on one line", "class A: __init__ = f\nA(b|=1)\n", "nothing");
    row("argument of an imported function", "from tools import build\nbuild(name|=1)\n",
        "tools.py:1");
    row("annotated", "a: int = 1\nprint(a|)\n", "main.py:1");
    row("self is the class", "class A:\n  def f(self):\n    return self|\n", "main.py:1");
    row("attribute of another method",
        "class A:\n  def f(self):\n    self.n = 1\n  def g(self):\n    return self.n|\n",
        "main.py:3");
    row("attribute behind owners",
        "class A:\n  def f(self):\n    self.a.b.c = 1\n    return self.a.b.c|\n", "main.py:3");
    row("annotated attribute",
        "class A:\n  def f(self):\n    self.n: int = 1\n  def g(self):\n    return self.n|\n",
        "main.py:3");
    row("called attribute",
        "class A:\n  def f(self, g):\n    self.n = g\n  def g(self):\n    self.n|()\n",
        "main.py:3");
    row("method", "class A:\n  def f(self): pass\n  def g(self): self.f|()\n", "main.py:2");
    row("method of an object",
        "class A:\n  def f(self):\n    pass\ndef g():\n  a = A()\n  a.f|()\n", "main.py:2");
    row("method of an attribute",
        "class A:\n  def f(self):\n    pass\nclass B:\n  def f(self): pass\n  def g(self):\n"
        "    self.a = A()\n    self.a.f|()\n",
        "main.py:2");
    row("method not called", "class A:\n  def f(self): pass\n  def g(self): connect(self.f|)\n",
        "main.py:2");
    row("inherited method",
        "class A:\n  def f(self): pass\nclass B(A):\n  def g(self): self.f|()\n", "main.py:2");
    row("method of the base class",
        "class A:\n  def f(self): pass\nclass B(A):\n  def f(self): super().f|()\n", "main.py:2");
    row("method of an attribute from another method",
        "class A:\n  def f(self): pass\nclass B:\n  def g(self):\n    self.a = None\n"
        "  def h(self):\n    self.a = A()\n  def i(self):\n    self.a.f|()\n",
        "main.py:2");
    row("method by the type of a parameter",
        "class A:\n  def f(self): pass\ndef g(b, a: 'A'):\n  a.f|()\n", "main.py:2");
    row("method of one of several objects",
        "class A:\n  def f(self): pass\nclass B:\n  def f(self): pass\na, b = A(), B()\nb.f|()\n",
        "main.py:4");
    row("method of an object that a class makes",
        "class A:\n  def make(): return A()\n  def f(self): pass\na = A.make()\na.f|()\n",
        "main.py:3");
    row("method of an object like this one", "class A:\n  def f(self, a):\n    a.f|()\n",
        "main.py:2");
    row("attribute of another object of the class",
        "class A:\n  def f(self):\n    self.n = 1\n  def __eq__(self, other):\n"
        "    return other.n|\n",
        "main.py:3");
    row("attribute that another method sets",
        "class A:\n  def f(self, a):\n    a.n = 1\n  def g(self, a):\n    print(a.n|)\n",
        "main.py:3");
    row("method of an object that is made late",
        "class A:\n  def f(self): pass\na = None\ndef g():\n  global a\n  if not a: a = A()\n"
        "  a.f|()\n",
        "main.py:2");
    row("set by another function", "def f():\n  global a\n  a = 1\ndef g():\n  print(a|)\n",
        "main.py:3");
    row("function above", "def f(): pass\nf|()\n", "main.py:1");
    row("function below", "def g():\n  f|()\ndef f(): pass\n", "main.py:3");
    row("variable of a class", "class A:\n  n: int = 1\nprint(A.n|)\n", "main.py:2");
    row("base class", "class A: pass\nclass B(A|): pass\n", "main.py:1");
    row("built-in base class", "class A(Exception|): pass\n", "nothing");
    row("unknown value in a header", "def f(a=g|): pass\n", "nothing");
    row("value from the class in a header",
        "n = 1\nclass A:\n  n = 2\n  def f(self, a=n|):\n    n = 3\n  n = 4\n", "main.py:3");
    row("not what the class defines further below",
        "class A:\n  def f(self, a: list|):\n    pass\n  def list(self): pass\n", "nothing");
    row("parameter in its header", "a = 1\ndef f(a|, b):\n  pass\n", "main.py:2");
    row("parameter in an inner decorator", "def f(a):\n  @g(a|)\n  def h(): pass\n", "main.py:1");
    row("base class that an object knows",
        "class A:\n  def f(self):\n    self.b = B\n  def g(self):\n    class C(self.b|): pass\n",
        "main.py:3");
    row("base class that nobody knows", "class A:\n  def g(self):\n    class C(self.b|): pass\n",
        "nothing");
    row("class named like its module",
        "import tools\nclass tools(tools.Box): pass\ntools.close|()\n", "tools.py:7");
    row("class in itself", "class A:\n  def f(self): return A|()\n", "main.py:1");
    row("decorator", "def d(f): pass\n@d|\ndef g(): pass\n", "main.py:1");
    row("formatted string", "a = 1\nprint(f'{a|} b')\n", "main.py:1");
    row("longer formatted string", "a = 1\nprint(rf\"\"\"{{\n{b:>{a|}}\"\"\")\n", "main.py:1");
    row("text of a formatted string", "a = 1\nprint(f'a|{a}')\n", "nothing");
    row("behind a long string", "a = 1\nprint(\"\"\"\nit's\"\"\", a|)\n", "main.py:1");
    row("string", "a = 1\nprint('a|')\n", "nothing");
    row("comment", "a = 1\n# a| b\n", "main.py:1");
    row("behind a call", "a = 1\nf().a|\n", "nothing");
    row("blank", "a = 1\na  | b\n", "nothing");
    row("emoji before it", "a = 1\nprint('😀', a|)\n", "main.py:1");

    row("imported function", "from tools import build\nbuild|(1)\n", "tools.py:1");
    row("under another name", "from tools import build as make\nmake|(1)\n", "tools.py:1");
    row("imported variable", "from tools import limit\nprint(limit|)\n", "tools.py:10");
    row("star import", "from tools import *\nbuild|(1)\n", "tools.py:1");
    row("method of an imported class", "from tools import Box\nb = Box()\nb.close|()\n",
        "tools.py:7");
    row("attribute of an imported class", "from tools import Box\nb = Box()\nb.size|\n",
        "tools.py:6");
    row("in a module", "import tools\ntools.build|(1)\n", "tools.py:1");
    row("a module", "import tools as t\nt|.build(1)\n", "tools.py:1");
    row("a module in an import", "tools = 1\nfrom tools| import build\n", "tools.py:1");
    row("imported by the function itself",
        "def tools(): pass\ndef f():\n  import tools\n  tools|.build(1)\n", "tools.py:1");
    row("one of several modules", "import os, pkg.models| as m\n", "pkg/models.py:1");
    row("a missing module in an import", "nope = 1\nfrom nope| import f\n", "nothing");
    row("a name in an import", "from tools import build| as make\n", "tools.py:1");
    row("inherited by an object",
        "from pkg import User\nclass A:\n  def f(self):\n    self.user = User()\n"
        "  def g(self):\n    self.user.save|()\n",
        "pkg/models.py:2");
    row("through a package", "from pkg import User\nUser|()\n", "pkg/models.py:5");
    row("module of a package", "from pkg import models\nmodels.User|()\n", "pkg/models.py:5");
    row("inherited elsewhere",
        "from pkg.models import User\nclass A(User):\n"
        "  def f(self): self.save|()\n",
        "pkg/models.py:2");
    row("file with errors", "from broken import found\nfound|()\n", "broken.py:4");
    row("installed module", "from posixpath import join\njoin|(a)\n", place_of_join());
    row("in an installed module", "import os.path\nos.path.join|(a)\n", place_of_join());
    row("without source", "import sys\nsys|.exit()\n", "main.py:1");
    row("no such module", "from nope.tools import f\nf|()\n", "main.py:1");
    row("ring of imports", "from ring_a import *\nfrom ring_a import missing\nmissing|()\n",
        "ring_b.py:2");
    row("ring of imported values", "from ring_a import x\nx.y.z|\n", "nothing");
    row("ring of classes", "from ring_a import A\nA.f|()\n", "nothing");
    row("package that would run", "from danger.inner import safe\nsafe|()\n", "danger/inner.py:1");
    row("while typing", "def f():\n  pass\nf|(\ndef", "main.py:1");
  }

  void a_pointed_name_leads_to_its_definition() {
    QFETCH(QString, code);
    const qsizetype cursor = code.indexOf('|');
    code.remove(cursor, 1);
    const QString before = code.first(cursor);
    const DefinitionResult result =
        find_pointed_definition({.file_path = folder_.filePath("main.py"),
                                 .text = code,
                                 .line_no = int(before.count('\n')) + 1,
                                 .column = cursor - before.lastIndexOf('\n') - 1,
                                 .folder_path = folder_.path()});
    QTEST(written(result, folder_.path()), "place");
    QVERIFY(!QFile::exists("was_run") && !QFile::exists(folder_.filePath("was_run")));
  }

  void a_file_is_known_by_one_path() {
    const DefinitionResult result = find_pointed_definition(
        {folder_.filePath("pkg/views.py"), "from . import version\n", 1, 15, {}});
    QCOMPARE((*result)->file_path, folder_.filePath("pkg/__init__.py"));
  }

  // By name and line alone, as a list of results knows them.
  void a_name_on_a_line_leads_to_its_definition() {
    const QString file = folder_.filePath("used.py");
    QVERIFY(write_file(file,
                       "\ufeffbox = Box()\n"            // 1
                       "def compute(): pass\n"          // 2
                       "def compute(): pass\n"          // 3
                       "def main(w):\n"                 // 4
                       "    def compute(): pass\n"      // 5
                       "    compute(w)\n"               // 6
                       "    w.size = tools.build(w)\n"  // 7
                       "def late(): pass\n"             // 8
                       "total = 1\n"                    // 9
                       "print(total)\n"                 // 10
                       "total = 2\n"                    // 11
                       "import tools\n"                 // 12
                       "from tools import Box\n"        // 13
                       "from pipe import leak\n"        // 14
                       "class Last:\n"                  // 15
                       "    def go(self): pass\n"));    // 16
    // Reading it would not end.
    QCOMPARE(mkfifo(qPrintable(folder_.filePath("pipe.py")), 0600), 0);
    struct Row {
      const char* name;
      int line;
      QStringList owners;
      const char* place;
    };
    const Row rows[] = {{"compute", 6, {}, "used.py:5"}, {"compute", 10, {}, "used.py:3"},
                        {"late", 6, {}, "used.py:8"},    {"build", 7, {"tools"}, "tools.py:1"},
                        {"w", 6, {}, "used.py:4"},       {"size", 7, {"w"}, "used.py:7"},
                        {"total", 10, {}, "used.py:9"},  {"close", 10, {"box"}, "tools.py:7"},
                        {"leak", 17, {}, "used.py:14"},  {"go", 17, {"Last"}, "used.py:16"},
                        {"x", 17, {}, "nothing"}};
    for (const Row& row : rows) {
      const DefinitionResult result =
          find_definition({file, row.name, row.line, row.owners, folder_.path()});
      const QString question = QString("%1 in line %2: ").arg(row.name).arg(row.line);
      QCOMPARE(question + written(result, folder_.path()), question + row.place);
    }
  }

  void a_changed_file_is_read_again() {
    const PointedName name{folder_.filePath("main.py"), "from fresh import f\nf()\n", 2, 0,
                           folder_.path()};
    const auto place = [&] { return written(find_pointed_definition(name), folder_.path()); };
    QVERIFY(write_file(folder_.filePath("fresh.py"), "def f(): pass\n"));
    QCOMPARE(place(), "fresh.py:1");
    QVERIFY(write_file(folder_.filePath("fresh.py"), "\ndef f(): pass"));  // of the same size
    QCOMPARE(place(), "fresh.py:2");
  }

  void an_interpreter_brings_its_own_packages() {
    qputenv("PYTHONUSERBASE", folder_.filePath("user").toUtf8());
    run_python(install_packages, {}, {folder_.path()});
    const auto place = [&](const QString& interpreter, const QString& code) {
      set_python_interpreter(interpreter);
      return written(find_pointed_definition({folder_.filePath("main.py"), code, 2, 0, {}}),
                     folder_.path())
          .section('/', -1);
    };
    const QString user_code = "from user_package import f\nf()\n";
    const QString env_code = "from env_package import g\ng()\n";
    const QString environment = folder_.filePath("env/bin/python");
    QCOMPARE(place("/usr/bin/../bin/python3", user_code), "user_package.py:1");
    QCOMPARE(place(environment, user_code), "main.py:1");
    QCOMPARE(place(environment, env_code), "env_package.py:1");
    qunsetenv("PYTHONUSERBASE");
    set_python_interpreter("/usr/bin/python3");
  }

  void a_missing_interpreter_is_told() {
    set_python_interpreter("/nowhere/python3");
    const DefinitionResult result =
        find_pointed_definition({"/nowhere/a.py", "b = 1\nb", 2, 0, {}});
    QVERIFY(!result);
    set_python_interpreter("/usr/bin/python3");
  }

 private:
  const QTemporaryDir folder_;
};

const AddTest<FindDefinitionTest> add("find_definition_test");
#include "find_definition_test.moc"
