#include "test_registry.h"
#include "traced_programs.h"

namespace {

struct Program {
  const char* name;
  const char* files;
  const char* told;
};

constexpr Program programs[] = {
    {"plain script", R"(import math
def area(r):
    if r < 0:
        return None
    return round(math.pi * r * r)
print(area(2))
print(area(3))
)",
     R"(
call area 6 2
call area 7 2
ran main.py 1 2 3 5 6 7
)"},
    {"thread", R"(import threading
def work(n):
    total = n
    print(total)
thread = threading.Thread(target=work, args=[5])
thread.start()
thread.join()
)",
     R"(
call work -1 2
ran main.py 1 2 3 4 5 6 7
)"},
    {"generator", R"(def numbers():
    yield 1
    yield 2
for n in numbers():
    print(n)
)",
     R"(
call numbers 4 1
ran main.py 1 2 3 4 5
)"},
    {"decorated function", R"(from helper import loud
@loud
def add(a, b):
    return a + b
print(add(1, 2))
=== helper.py
def loud(function):
    def call(*values):
        print(values)
        return function(*values)
    return call
)",
     R"(
call add -1 3
ran helper.py 1 2 3 4 5
ran main.py 1 2 3 4 5
)"},
    {"class", R"(class Box:
    def __init__(self, size):
        self.size = size
    @property
    def double(self):
        return 2 * self.size
print(Box(4).double)
)",
     R"(
call __init__ 7 2
call double 7 5
ran main.py 1 2 3 4 5 6 7
)"},
    {"error that is caught", R"(def parse(text):
    number = int(text)
    return number
try:
    parse("x")
except ValueError as error:
    print(error)
print("done")
)",
     R"(
call parse 5 1
ran main.py 1 2 4 5 6 7 8
)"},
    {"error that is not", R"(def parse(text):
    number = int(text)
    return number
parse("x")
print("done")
)",
     R"(
call parse 4 1
ran main.py 1 2 4
)"},
    {"exit code", R"(import sys
def leave():
    sys.exit(3)
leave()
)",
     R"(
call leave 4 2
ran main.py 1 2 3 4
)"},
    {"abrupt exit", R"(import os
def leave():
    os._exit(7)
leave()
)",
     R"(
call leave 4 2
ran main.py 1 2 3 4
)"},
    {"killed program", R"(import os
os.kill(os.getpid(), 9)
)",
     R"(
ran main.py 1 2
)"},
    {"forked child", R"(import os
def work():
    print("child", flush=True)
    os._exit(0)
child = os.fork()
if child == 0:
    work()
os.waitpid(child, 0)
print("parent")
)",
     R"(
call work 7 2
ran main.py 1 2 3 4 5 6 7 8 9
)"},
    {"package run by its __main__.py", R"(
=== shop/__init__.py
print("package first")
=== shop/tools.py
answer = 42
=== shop/__main__.py
import sys
print(__package__, __name__, __spec__.name, sys.argv, sys.path[0])
from .tools import answer
)",
     R"(
ran shop/__init__.py 1
ran shop/__main__.py 1 2 3
ran shop/tools.py 1
)"},
    {"module named like one of the launcher's", R"(import json
print(json.answer)
=== json.py
answer = 42
)",
     R"(
ran json.py 1
ran main.py 1 2
)"},
    {"installed packages are not traced", R"(import sys
sys.path.append("venv/lib")
import installed
=== venv/lib/installed.py
answer = 42
)",
     R"(
ran main.py 1 2 3
)"},
    {"all descriptors belong to the program", R"(import os
os.closerange(3, 300)
own = os.open("own.txt", os.O_RDWR | os.O_CREAT)
for number in range(own + 1, 300):
    os.dup2(own, number)
def work():
    return os.read(own, 100)
print(work())
)",
     R"(
call work 8 6
ran main.py 1 2 3 4 5 6 7 8
)"},
};

}  // namespace

class TraceLauncherTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_what_ran_data() {
    QTest::addColumn<const Program*>("program");
    for (const Program& program : programs) QTest::newRow(program.name) << &program;
  }

  void tells_what_ran() {
    QFETCH(const Program*, program);
    check_run(program->files, "{}", program->told);
  }

  void tells_what_runs_after_a_recursion_without_an_end() {
    const auto runs = run_everywhere(R"(import contextlib
def down(n):
    return down(n + 1)
with contextlib.suppress(RecursionError):
    down(0)
def work():
    print("goes on")
work()
)");
    for (const ProgramRun& run : runs) {
      QCOMPARE(run.traced, run.untraced);
      if (run.python.endsWith("3.8")) continue;  // it ends the tracing for good
      QVERIFY2(run.told.endsWith("\nran main.py 1 2 3 4 5 6 7 8\n"),
               qPrintable(run.python + run.told));
    }
  }

  // Before Python 3.12 each step costs time until all lines of a function have run.
  void busy_parts_lose_no_calls() {
    const auto runs = run_everywhere(R"(def spin(n):
    while n:
        n -= 1
        if n < 0:
            print("never")
def after():
    return 1
spin(4000000)
after()
)",
                                     R"({"whole": true})");
    for (const ProgramRun& run : runs) {
      const bool is_complete = run.told.endsWith("ran main.py 1 2 3 4 6 7 8 9\n");
      QVERIFY2(is_complete || run.told.contains("trace_off "), qPrintable(run.python + run.told));
      QVERIFY2(run.told.contains("call after 9 6\n"), qPrintable(run.python + run.told));
    }
  }
};

const AddTest<TraceLauncherTest> add("trace_launcher_test");
#include "trace_launcher_test.moc"
