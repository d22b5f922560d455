"""Reads values of the program without changing it."""
import builtins
import operator
import sys

from value_texts import field_of, is_builtin, member_of, name_of, slots_of, value_text

GUARDED = (
    "abs all any bool float int isinstance len list max min repr round set sorted str sum tuple"
).split()
OPERATORS = {
    "Add": operator.add,
    "Sub": operator.sub,
    "Div": operator.truediv,
    "FloorDiv": operator.floordiv,
    "RShift": operator.rshift,
    "BitOr": operator.or_,
    "BitXor": operator.xor,
    "BitAnd": operator.and_,
}


def refuse_iterators(values):
    if any(hasattr(type(value), "__next__") for value in values):
        raise TypeError("this would use up an iterator of the program")


def guarded(function):
    def read(*values):
        refuse_iterators(values)
        return function(*values)

    return read


def numbers_only(function):
    """A long enough text or list would fill the memory."""

    def read(left, right):
        if any(isinstance(value, (str, bytes, list, tuple)) for value in (left, right)):
            raise TypeError("only numbers are multiplied and divided")
        return function(left, right)

    return read


def item(container, key):
    if hasattr(type(container), "__missing__") and key not in container:
        raise KeyError(key)  # which a defaultdict would add
    return container[key]


def make_dict(*pairs):
    for pair in pairs:
        refuse_iterators(pair)
    return dict(*pairs)


READERS = {"read " + name: guarded(getattr(builtins, name)) for name in GUARDED}
READERS.update(("read " + name, guarded(function)) for name, function in OPERATORS.items())
READERS.update(
    {
        "read Mult": numbers_only(operator.mul),
        "read Mod": numbers_only(operator.mod),
        "read dict": guarded(make_dict),
        "read type": guarded(lambda value: type(value)),  # with more values it would make a class
        "read in": guarded(lambda value, container: value in container),
        "read item": item,
        "read slice": slice,
    }
)
NAMES = {**vars(builtins), **READERS}
KEEPS_COPY = sys.version_info[:2] == (3, 12)
NOBODY_ELSE = 3  # who hold the copy: the frame, a name and a call


def local_values(frame):
    """Outside of functions, Python 3.12 takes the variable of a comprehension away when somebody
    reads `f_locals` meanwhile."""
    is_function = frame.f_code.co_flags & 1
    if not is_function and frame.f_code.co_varnames:
        return {}
    values = frame.f_locals
    if KEEPS_COPY and is_function and sys.getrefcount(values) == NOBODY_ELSE:
        own_copy = values.copy()
        values.clear()  # or what the program deletes would live until the function ends
        return own_copy
    return values


def read_value(reading, frame, local):
    """Takes a compiled expression, or a plain name, perhaps with a field: that runs no code."""
    if not isinstance(reading, str):
        return eval(reading, {"__builtins__": NAMES}, {**frame.f_globals, **local})
    name, _, field = reading.partition(".")
    value = local[name] if name in local else frame.f_globals[name]
    return field_value(value, field) if field else value


def field_value(value, name):
    fields = field_of(value, type(value), "__dict__") or {}
    return fields[name] if name in fields else slots_of(value, type(value))[name]


def named_values(names, frame):
    """As "a=1, b=2". What has no value yet is left out."""
    known = {**frame.f_globals, **local_values(frame)}
    return ", ".join("%s=%s" % (name, value_text(known[name])) for name in names if name in known)


def error_text(error):
    """Not the error itself: that would hold the variables of all functions that it has left."""
    kind = type(error)
    values = BaseException.args.__get__(error)
    is_plain = all(type(value) in (str, int) for value in values)
    if is_plain and is_builtin(member_of(kind, "__str__")):
        return "%s: %s" % (name_of(kind), error)
    return value_text(error)
