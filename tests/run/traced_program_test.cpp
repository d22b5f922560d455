#include "test_registry.h"
#include "traced_programs.h"

namespace {

struct Program {
  const char* name;
  const char* files;
};

constexpr Program programs[] = {
    {"error three calls deep", R"(import helper
def outer():
    helper.call(inner)
def inner():
    return {}["key"]
outer()
=== helper.py
def call(function):
    function()
)"},
    {"syntax error", "print('never')\ndef (:\n"},
    {"syntax error in another file", "import helper\n=== helper.py\ndef (:\n"},
    {"exit with a text", "import sys\nsys.exit('no such file')\n"},
    {"chained errors", R"(def read():
    try:
        1 / 0
    except ZeroDivisionError:
        {}["key"]
try:
    read()
except KeyError as error:
    raise ValueError("both") from error
)"},
    {"error in a thread", R"(import threading
def work():
    raise ValueError("in the thread")
thread = threading.Thread(target=work)
thread.start()
thread.join()
print("goes on")
)"},
    {"hook for errors", R"(import sys
def told(kind, error, trace):
    print(kind, error, trace.tb_lineno, trace.tb_frame.f_code.co_name)
sys.excepthook = told
raise ValueError("for the hook")
)"},
    {"last words", R"(import atexit
class Last:
    def __del__(self):
        print("deleted")
last = Last()
def numbers():
    try:
        yield 1
    finally:
        print("closed")
started = numbers()
next(started)
atexit.register(print, "at exit")
)"},
    {"Python as a child", R"(import os, subprocess, sys
child = [sys.executable, "-c", "import sys; print(sys.argv, sys.path[0], sys.gettrace()); 1 / 0"]
print(subprocess.run(child, capture_output=True), flush=True)
os.execv(child[0], child)
)"},
    {"multiprocessing", R"(import multiprocessing
class Point:
    def __init__(self, x):
        self.x = x
def move(point):
    return Point(point.x + 1)
if __name__ == "__main__":
    for method in "spawn", "fork":
        with multiprocessing.get_context(method).Pool(2) as pool:
            print([point.x for point in pool.map(move, [Point(1), Point(2)])])
)"},
    {"second interpreter", R"(try:
    import _xxsubinterpreters as interpreters
except ImportError:
    import _interpreters as interpreters
interpreters.run_string(interpreters.create(), 'import sys; print(sys.path)')
)"},
    {"debugger", R"(import io, pdb
def work():
    total = 1
    return total
debugger = pdb.Pdb(stdin=io.StringIO("next\nnext\nprint(total)\ncontinue\n"))
debugger.runcall(work)
)"},
    {"what stands below the program", R"(import traceback, warnings
traceback.print_stack()
warnings.warn("from below", stacklevel=2)
)"},
    {"pickled class of the program", R"(import pickle
class Point:
    pass
text = pickle.dumps(Point())
print(text, type(pickle.loads(text)) is Point)
)"},
    {"comprehensions", R"(numbers = [3, 4]
squares = [
    n * n
    for n in numbers
    if n > 3
]
class Table:
    cells = [
        n
        for n in numbers
    ]
print(squares, Table.cells, [n for n in squares if n])
)"},
    {"trace function of its own", R"(import sys
def watch(frame, event, value):
    print(event, frame.f_lineno, frame.f_code.co_name)
    return watch
def work():
    total = 1
    return total
sys.settrace(watch)
work()
sys.settrace(None)
work()
)"},
    {"variable that threads share", R"(import sys, threading
def main():
    done = 0
    lock = threading.Lock()
    def work():
        nonlocal done
        for _ in range(2000):
            with lock: done += 1
    threads = [threading.Thread(target=work) for _ in range(4)]
    for thread in threads: thread.start()
    while any(thread.is_alive() for thread in threads): done
    print(done)
sys.setswitchinterval(1e-5)
main()
)"},
    {"variable that a signal handler changes", R"(import signal, time
def forgets_alarm():
    runs = True
    def stop(*_): nonlocal runs; runs = False
    signal.signal(signal.SIGALRM, stop)
    signal.setitimer(signal.ITIMER_REAL, 0.001)
    end = time.monotonic() + 0.2
    while runs and time.monotonic() < end: pass
    return runs
print(sum(forgets_alarm() for _ in range(50)))
)"},
    {"text that needs a lock", R"(import threading
class Counter:
    def __init__(self):
        self.lock = threading.Lock()
        self.total = 0
    def add(self, n):
        with self.lock:
            self.total += n
    def __repr__(self):
        with self.lock:
            return str(self.total)
counter = Counter()
counter.add(2)
print(counter)
)"},
    {"what locals() has given", R"(def work(n):
    values = locals()
    total = n + 1
    print(sorted(values), total)
work(1)
)"},
    {"recursion without an end that is caught", R"(def depth(n):
    try:
        return depth(n + 1)
    except RecursionError:
        return n
print(depth(0) > 900)
)"},
    {"object that ends before its function", R"(class Reply:
    def __del__(self):
        print("deleted")
def work():
    reply = Reply()
    length = 1
    text = "reply"

    print(text)
    reply = None
    print("after")
work()
)"},
    {"class with a __class__ of its own", R"(class Proxy:
    def __init__(self, target):
        super().__setattr__("target", target)
    @property
    def __class__(self):
        return type(self.target)
print(isinstance(Proxy(1), int))
)"},
    {"partial function of another", R"(from functools import partial
def work():
    two = partial(pow, 2)
    return partial(two, 3)
print(work().func, work()())
)"},
    {"profiles", R"(import profile, sys
def work():
    return max([1])
profiler = profile.Profile(lambda: 0, 0)
profiler.runcall(work)
print(len(profiler.timings))
events = []
sys.setprofile(lambda frame, event, value: events.append(event))
work()
sys.setprofile(None)
print(events)
)"},
    {"trace function from Python 3.12 on", R"(import sys
def work():
    return sys.version_info < (3, 12) or sys.gettrace()
print(work())
)"},
    {"what a program knows of itself", R"(import __main__, sys
print(sorted(globals()), __file__, __name__, __package__, __spec__, type(__loader__))
print(sys.argv, sys.path, sys.stdin.read(), __main__.__dict__ is globals())
)"},
    {"warning about the text of a file", "pattern = '\\d'\nprint(pattern)\n"},
    {"package named like a module that Python needs", R"(
=== types/__init__.py
=== types/tools.py
answer = 42
=== types/__main__.py
import sys, tools, types
print(tools.answer, types.SimpleNamespace(), __package__, sys.argv, sys.path)
)"},
    {"package named like a module that it uses", R"(
=== random/__init__.py
=== random/__main__.py
import random
print(random.randint(1, 1))
)"},
    {"package in a package named like a built-in module", R"(
=== time/__init__.py
=== time/shop/__init__.py
=== time/shop/tools.py
answer = 42
=== time/shop/__main__.py
import tools
print(tools.answer)
)"},
    {"neighbours named like the package and a module of Python", R"(
=== shop/__init__.py
=== shop/shop.py
def sell():
    return statistics.answer
import statistics
=== shop/statistics.py
answer = 42
=== shop/__main__.py
from shop import sell
print(sell())
)"},
    {"folder that is no package, with a dot and a blank", R"(
=== my shop 1.2/tools.py
answer = 42
=== my shop 1.2/__main__.py
import tools
print(tools.answer)
)"},
    {"package with a module named like one of Python", R"(
=== shop/__init__.py
from .types import answer
=== shop/types.py
answer = 42
=== shop/__main__.py
import types
from shop import answer
print(answer, types.SimpleNamespace(), __package__)
)"},
};

}  // namespace

class TracedProgramTest : public QObject {
  Q_OBJECT
 private slots:
  void ends_and_prints_as_without_the_launcher_data() {
    QTest::addColumn<QByteArray>("files");
    for (const Program& program : programs)
      QTest::newRow(program.name) << QByteArray(program.files);
  }

  void ends_and_prints_as_without_the_launcher() {
    QFETCH(QByteArray, files);
    for (const char* settings : {"{}", R"({"stops": {"$/main.py": [1, 2, 3, 4, 5, 6, 7, 8, 9]}})"})
      for (const ProgramRun& run : run_everywhere(files, settings))
        QCOMPARE(run.traced, run.untraced);
  }

  void finds_modules_where_the_user_has_them() {
    const auto restore = qScopeGuard([] { qunsetenv("PYTHONPATH"); });
    for (const char* python_path : {"", "own"}) {
      qputenv("PYTHONPATH", python_path);
      const auto runs = run_everywhere(R"(import os, sys
print(sys.path, os.environ["PYTHONPATH"])
import fcntl
=== own/sitecustomize.py
print("once")
=== own/fcntl.py
print("later")
)");
      for (const ProgramRun& run : runs) {
        QCOMPARE(run.traced, run.untraced);
        QVERIFY2(run.told.contains("\nran main.py 1 2 3\n"), qPrintable(run.python + run.told));
      }
    }
  }

  void leaves_no_trace_when_the_temporary_folder_has_a_colon() {
    const QTemporaryDir folder;
    const auto restore = qScopeGuard([old = qgetenv("TMPDIR")] {
      old.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", old);
    });
    QVERIFY(QDir(folder.path()).mkdir("a:b"));
    qputenv("TMPDIR", QFile::encodeName(folder.filePath("a:b")));
    for (const ProgramRun& run : run_everywhere("import os\nprint(sorted(os.environ.items()))")) {
      QCOMPARE(run.traced, run.untraced);
      QCOMPARE(run.told, "\nran main.py 1 2\n");
    }
  }

  // Python itself runs only one or the other.
  void packages_import_their_modules_relatively_and_by_plain_names() {
    for (const ProgramRun& run : run_everywhere(R"(
=== shop/__init__.py
=== shop/tools.py
answer = 42
=== shop/__main__.py
import tools
from .tools import answer
print(answer, tools.answer)
)"))
      QCOMPARE(run.traced, "exit code 0\n42 42\n\n");
  }

  void runs_also_when_the_launcher_fails() {
    const QByteArray package =
        "\n=== shop/__init__.py\n=== shop/tools.py\nword = 'runs'\n"
        "=== shop/__main__.py\nfrom .tools import word\nprint(word)\n";
    for (const QByteArray& files : {QByteArray("print('runs')"), package}) {
      for (const ProgramRun& run : run_everywhere(files, R"({"stops": {"$/main.py": 1}})")) {
        QVERIFY2(run.traced.startsWith("exit code 0\nruns\n"), qPrintable(run.traced));
        QVERIFY2(run.traced.contains("\nRunning without tracing"), qPrintable(run.traced));
        QVERIFY2(!run.traced.contains("Traceback"), qPrintable(run.traced));
      }
    }
  }
};

const AddTest<TracedProgramTest> add("traced_program_test");
#include "traced_program_test.moc"
