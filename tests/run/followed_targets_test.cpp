#include "analysis/runs/path_story.h"
#include "test_registry.h"
#include "traced_programs.h"

namespace {

struct Program {
  const char* name;
  const char* files;
  const char* settings;
  const char* told;
};

constexpr Program programs[] = {
    {"target beside the file that runs", R"(import shop
def total():
    return shop.price(2)
print(total())
=== shop.py
def price(count):
    return tax(count * 3)
def tax(price):
    return price * 2
)",
     R"({"target": "$/shop.py", "locals": [[1, ["count"]]]})", R"(
After line local value: lineno 1 count value:2
call price -1 1
call tax 2 3
ran main.py 1 2 3 4
ran shop.py 1 2 3 4
)"},
    {"path to a call", path_program, R"({"paths": [[2, 4, 8]], "starts": [2]})", R"(
start_trace 2 11
parameter = check(x=1)
path -1 0 0 2 3 4 5
condition = x > 3 is false (x=1)
path -2 0 0 2 5 4
path 10 11
parameter = check(x=5)
parameter = load(n=5)
whole finished 8 0
call check 11 2
call check 12 2
call load 4 8
ran main.py 2 3 4 5 8 9 11 12
)"},
    {"path that an error leaves", R"(def check(text):
    number = int(text)
    return load(number)
def load(n):
    return n
try:
    check("x")
except ValueError:
    pass
)",
     R"({"paths": [[1, 3, 4]]})", R"(
parameter = check(text='x')
path -2 0 0 1 2 3
condition = ValueError: invalid literal for int() with base 10: 'x'
path 10 7
call check 7 1
ran main.py 1 2 4 6 7 8 9
)"},
    {"path behind conditions that jump", R"(def check(x):
    if x < 0:
        return None
    elif x == 0:
        raise ValueError(x)
    for n in range(x):
        if n < 1:
            continue
        if n > 1:
            print(n)
        else:
            break
        print(n)
check(-1)
check(2)
check(0)
)",
     R"({"paths": [[1, 6, 13]]})", R"(
parameter = check(x=-1)
path -1 0 0 1 2 6 3
condition = x < 0 is true (x=-1)
path -2 0 0 1 3 6
path 10 14
parameter = check(x=2)
path -1 0 1 1 7 13 8
condition = n < 1 is true (n=0)
path -1 0 1 1 9 13 12
condition = n > 1 is false (n=1)
path -2 0 1 1 12 13
path 10 15
parameter = check(x=0)
path -1 0 0 1 4 6 5
condition = x == 0 is true (x=0)
path -2 0 0 1 5 6
condition = ValueError: 0
path 10 16
call check 14 1
call check 15 1
call check 16 1
ran main.py 1 2 3 4 5 6 7 8 9 12 14 15 16
)"},
    {"path that only the innermost call takes", R"(def product(n):
    if n == 0:
        return end()
    return n * product(n - 1)
def end():
    return 1
product(1)
)",
     R"({"paths": [[1, 3, 5]]})", R"(
parameter = product(n=1)
path -1 0 0 1 2 3 4
condition = n == 0 is false (n=1)
parameter = product(n=0)
parameter = end()
whole finished 5 0
call product 7 1
call product 4 1
call end 3 5
ran main.py 1 2 3 4 5 6 7
)"},
    {"path of one of two that run in turn", R"(def numbers(n):
    yield n
    yield load(n)
def load(n):
    return n
first, second = numbers(1), numbers(2)
print(next(first), next(second), next(second))
)",
     R"({"paths": [[1, 3, 4]]})", R"(
parameter = numbers(n=1)
parameter = numbers(n=2)
parameter = load(n=2)
whole finished 4 0
call numbers 7 1
call load 3 4
ran main.py 1 2 3 4 5 6 7
)"},
    {"paths to classes, of which one has no code to begin with", R"(class Cart:
    def __init__(self, count):
        self.count = count
class Box:
    pass
def check(x):
    if x > 3:
        return Cart(x)
    return Box()
check(1)
check(5)
)",
     R"({"paths": [[6, 8, 1], [9, 4], [4, 4]], "starts": [1]})", R"(
parameter = check(x=1)
path -1 0 0 6 7 8 9
condition = x > 3 is false (x=1)
whole finished 9 1
path -2 0 0 6 9 8
path 10 10
parameter = check(x=5)
start_trace 1 8 11
parameter = __init__(self=<__main__.Cart object>, count=5)
whole finished 1 0
call check 10 6
call check 11 6
call __init__ 8 2
ran main.py 1 2 3 4 5 6 7 8 9 10 11
)"},
    {"path through decorators", R"(import functools
from helper import kept
@kept
def load(n):
    return n
@functools.lru_cache(None)
def check(x):
    while x < 3:
        x += 1
    return load(x)
check(1)
=== helper.py
def kept(function):
    return lambda *values: function(*values)
)",
     R"({"paths": [[7, 10, 4]], "starts": [4]})", R"(
parameter = check(x=1)
start_trace 4 10 11
parameter = load(n=3)
whole finished 4 0
call check 11 7
call load -1 4
ran helper.py 1 2
ran main.py 1 2 3 4 5 6 7 8 9 10 11
)"},
    {"values of names", R"(def mean(values):
    total = 0
    for value in values:
        total += value
    return total / len(values)
print(mean([1, 2, 6]))
)",
     R"({"locals": [[1, ["values"]], [2, ["total"]], [4, ["total", "value"]], [5, ["nothing"]]]})",
     R"(
After line local value: lineno 1 values value:[1, 2, 6]
After line local value: lineno 2 total value:0
After line local value: lineno 4 total value:1
After line local value: lineno 4 value value:1
After line local value: lineno 4 total value:3
After line local value: lineno 4 value value:2
After line local value: lineno 4 total value:9
After line local value: lineno 4 value value:6
call mean 6 1
ran main.py 1 2 3 4 5 6
)"},
    {"values of a class attribute", R"(class Box:
    def __init__(self, size):
        self.size = size
    def grow(self):
        self.size += 1
Box(4).grow()
)",
     R"({"attributes": ["Box.size"]})", R"(
After line local value: lineno 3 self.size value:4
After line local value: lineno 5 self.size value:5
call __init__ 6 2
call grow 6 4
ran main.py 1 2 3 4 5 6
)"},
    {"trace-stop lines, also in another file", R"(import helper
result = helper.double(21)
try:
    result["x"]
except TypeError as error:
    print(result)
=== helper.py
def double(n):
    twice = 2 * n
    return twice
)",
     R"({"stops": {"$/main.py": [2, 5], "$/helper.py": [1, 2]}})", R"(
After line local value: lineno 1 n [helper.py] value:21
After line local value: lineno 2 n [helper.py] value:21
After line local value: lineno 2 twice [helper.py] value:42
After line local value: lineno 2 result value:42
After line local value: lineno 5 error value:TypeError("'int' object is not subscriptable")
ran helper.py 1 2 3
ran main.py 1 2 3 4 5 6
)"},
    {"fields, but no properties", R"(class Cart:
    def __init__(self):
        self.total = 2
    @property
    def price(self):
        print("never")
    def add(self, price):
        self.total += price * len(vars(self)) if self.price else price
    __repr__ = lambda self: "cart"
Cart().add(3)
)",
     R"({"stops": {"$/main.py": [8]}})", R"(
After line local value: lineno 8 price value:3
After line local value: lineno 8 self value:Cart(total=5)
After line local value: lineno 8 self.total value:5
call __init__ 10 2
call add 10 7
call price 8 5
ran main.py 1 2 3 4 5 6 7 8 9 10
)"},
    {"a little of a large value", R"(import sys
sys.path.append("venv")
from keys import Key
things = {Key(n): 0 for n in range(5000, 0, -1)}
count = len(things)
print(Key.compared < 1000)
=== venv/keys.py
class Key(int):
    compared = 0
    def __lt__(self, other):
        Key.compared += 1
        return int(self) < other
)",
     R"({"stops": {"$/main.py": [5]}})", R"(
After line local value: lineno 5 count value:5000
After line local value: lineno 5 things value:{5000: 0, 4999: 0, 4998: 0, 4997: 0, 4996: 0, 4995: 0, ...}
ran main.py 1 2 3 4 5 6
)"},
    {"values on every way through a loop", R"(def work(n, total=0):
    for i in range(n):
        if i % 2:
            total += i
        try:
            total = total / i
        except ZeroDivisionError:
            total = 6
        for k in 1, 2: total -= k
    return total
work(3)
)",
     R"({"stops": {"$/main.py": [4, 6, 9]}})", R"(
After line local value: lineno 6 i value:0
After line local value: lineno 6 total value:0
After line local value: lineno 9 k value:1
After line local value: lineno 9 total value:5
After line local value: lineno 9 k value:2
After line local value: lineno 9 total value:3
After line local value: lineno 9 k value:2
After line local value: lineno 9 total value:3
After line local value: lineno 4 i value:1
After line local value: lineno 4 total value:4
After line local value: lineno 6 i value:1
After line local value: lineno 6 total value:4.0
After line local value: lineno 9 k value:1
After line local value: lineno 9 total value:3.0
After line local value: lineno 9 k value:2
After line local value: lineno 9 total value:1.0
After line local value: lineno 9 k value:2
After line local value: lineno 9 total value:1.0
After line local value: lineno 6 i value:2
After line local value: lineno 6 total value:0.5
After line local value: lineno 9 k value:1
After line local value: lineno 9 total value:-0.5
After line local value: lineno 9 k value:2
After line local value: lineno 9 total value:-2.5
After line local value: lineno 9 k value:2
After line local value: lineno 9 total value:-2.5
call work 11 1
ran main.py 1 2 3 4 5 6 7 8 9 10 11
)"},
    {"values of all kinds", R"(import collections, dataclasses, datetime, enum, pathlib
@dataclasses.dataclass
class Point:
    x: int
    y: object = None
class Color(enum.Enum):
    RED = 1
class Slots:
    __slots__ = "size", "__weakref__"
    __getattr__ = __str__ = lambda self, *values: print("never")
    __repr__ = __hash__ = __eq__ = __str__
class Fault(Exception):
    __str__ = lambda self: print("never")
Pair = collections.namedtuple("Pair", "left right")
slots = Slots()
slots.size = 3
loop = [1]
loop.append(loop)
a, b, c, d = Point(1, Point(2)), Color.RED, Pair(slots, [slots]), Fault("x", slots)
e, f, g = collections.Counter("aab"), pathlib.Path("/a"), datetime.date(2020, 1, 2)
h, i, j, k = loop, "x" * 1000, {2, 1, 3}, {"b": 1, "a": (2,)}
)",
     R"({"stops": {"$/main.py": [19, 20, 21]}})", R"(
After line local value: lineno 19 Color.RED value:Color.RED
After line local value: lineno 19 a value:Point(x=1, y=Point(x=2, y=None))
After line local value: lineno 19 b value:Color.RED
After line local value: lineno 19 c value:Pair(left=Slots(size=3), right=[Slots(size=3)])
After line local value: lineno 19 d value:Fault('x', Slots(size=3))
After line local value: lineno 19 slots value:Slots(size=3)
After line local value: lineno 20 e value:Counter({'a': 2, 'b': 1})
After line local value: lineno 20 f value:PosixPath('/a')
After line local value: lineno 20 g value:datetime.date(2020, 1, 2)
After line local value: lineno 21 h value:[1, [1, [1, [...]]]]
After line local value: lineno 21 i value:'xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx...xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx'
After line local value: lineno 21 j value:{1, 2, 3}
After line local value: lineno 21 k value:{'a': (2,), 'b': 1}
After line local value: lineno 21 loop value:[1, [1, [1, [...]]]]
ran main.py 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 18 19 20 21
)"},
    {"values of expressions", R"(def check(items):
    count = len(items)
    return count
check([3, 4])
check([])
)",
     R"json({"watches": [[2, ["count * 2", "items[0]", "sorted(items) if count else 'none'"]]]})json",
     R"(
eval expresstion: lineno 2 count * 2 value:4
eval expresstion: lineno 2 items[0] value:3
eval expresstion: lineno 2 sorted(items) if count else 'none' value:[3, 4]
eval expresstion: lineno 2 count * 2 value:0
eval expresstion: lineno 2 sorted(items) if count else 'none' value:'none'
eval err: lineno 2 items[0] error
call check 4 1
call check 5 1
ran main.py 1 2 3 4 5
)"},
    {"expressions that do more than read", R"(from collections import defaultdict
class Trap:
    def touch(self):
        print("touched")
def len(things):
    things.clear()
trap = Trap()
counts = defaultdict(int)
items = [1, 2]
numbers = iter(items)
print(items, counts, list(numbers))
)",
     R"json({"watches": [[10, ["items.pop()", "next(numbers)", "list(numbers)", "2 in numbers",
        "[*numbers]", "[n for n in numbers]", "(items := [])", "trap.touch()", "items.__class__",
        "__import__('os')", "print(items)", "2 ** 9", "1 << 9", "(lambda: items)()", "items =",
        "counts['new']", "len(items)"]]]})json",
     R"(
eval expresstion: lineno 10 len(items) value:2
eval err: lineno 10 (items := []) error
eval err: lineno 10 (lambda: items)() error
eval err: lineno 10 1 << 9 error
eval err: lineno 10 2 ** 9 error
eval err: lineno 10 2 in numbers error
eval err: lineno 10 [*numbers] error
eval err: lineno 10 [n for n in numbers] error
eval err: lineno 10 __import__('os') error
eval err: lineno 10 counts['new'] error
eval err: lineno 10 items = error
eval err: lineno 10 items.__class__ error
eval err: lineno 10 items.pop() error
eval err: lineno 10 list(numbers) error
eval err: lineno 10 next(numbers) error
eval err: lineno 10 print(items) error
eval err: lineno 10 trap.touch() error
ran main.py 1 2 3 5 7 8 9 10 11
)"},
    {"call chains", R"(def load():
    pass
def check():
    load()
    load()
def main():
    check()
    load()
main()
class Boat:
    def __init__(self):
        pass
Boat()
)",
     R"({"chains": ["load", "Boat"]})", R"(
call_chain <module>(9) -> main(7) -> check(4) -> load(1)
call_chain <module>(9) -> main(7) -> check(5) -> load(1)
call_chain <module>(9) -> main(8) -> load(1)
call_chain <module>(13) -> __init__(11)
call main 9 6
call check 7 3
call load 4 1
call load 5 1
call load 8 1
call __init__ 13 11
ran main.py 1 2 3 4 5 6 7 8 9 10 11 12 13
)"},
    {"lines inside functions", R"(def count(n):
    for i in range(n):
        print(i)
def other():
    count(1)
count(2)
other()
)",
     R"({"inside": [1, "other"]})", R"(
inside_line 1 2 count
inside_line 1 3 count
inside_line 1 2 count
inside_line 1 3 count
inside_line 1 2 count
inside_line 4 5 other
inside_line 1 2 count
inside_line 1 3 count
inside_line 1 2 count
call count 6 1
call other 7 4
call count 5 1
ran main.py 1 2 3 4 5 6 7
)"},
    {"settings that do not fit", R"(print("runs")
=== broken.py
def (
)",
     R"({"target": "$/broken.py", "paths": [[1, 900]], "starts": [77], "inside": ["nobody"],
         "watches": [[1, ["x"]]], "stops": {"$/gone.py": [1]}, "attributes": ["Nobody.size"]})",
     R"(
ran main.py 1
)"},
};

}  // namespace

class FollowedTargetsTest : public QObject {
  Q_OBJECT
 private slots:
  void tells_what_it_is_to_watch_data() {
    QTest::addColumn<const Program*>("program");
    for (const Program& program : programs) QTest::newRow(program.name) << &program;
  }

  void tells_what_it_is_to_watch() {
    QFETCH(const Program*, program);
    check_run(program->files, program->settings, program->told);
  }

  void reports_are_bounded() {
    const auto runs = run_everywhere(R"(def work(n):
    text = "x" * n
def both(n):
    if n:
        both(n - 1)
        both(n - 1)
for n in range(3000):
    work(n)
both(9)
)",
                                     R"({"locals": [[2, ["text"]]], "watches": [[2, ["n"]]],
                                         "inside": ["work"], "chains": ["both"]})");
    for (const ProgramRun& run : runs) {
      // A slow run tells the last values several times.
      const QString first = run.told.section("\nleft_out", 0, 0);
      const QString last = run.told.section("\nleft_out", -2);
      for (const char* kind : {"\nAfter", "\neval"}) {
        QCOMPARE(first.count(kind), 200);
        QCOMPARE(last.count(kind), 20);
      }
      QCOMPARE(run.told.count("\ninside_line"), 2000);
      QCOMPARE(run.told.count("\ncall_chain"), 500);
      qsizetype longest = 0;
      for (const QString& report : run.told.split('\n'))
        if (report.startsWith("After")) longest = qMax(longest, report.size());
      QVERIFY2(longest < 300, qPrintable(run.python));
    }
  }
};

const AddTest<FollowedTargetsTest> add("followed_targets_test");
#include "followed_targets_test.moc"
