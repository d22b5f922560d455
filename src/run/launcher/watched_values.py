"""Reads values of the program without changing it, and writes them down."""
import builtins
import operator
import reprlib
from itertools import islice
from types import BuiltinFunctionType, FunctionType, MethodType, ModuleType


class ShortText(reprlib.Repr):
    """Python's own sorts or writes all of a large value to show a little of it."""

    repr_bytes = repr_bytearray = reprlib.Repr.repr_str

    def repr_dict(self, values, level):
        return super().repr_dict(dict(islice(values.items(), 100)), level)

    def repr_set(self, values, level):
        return super().repr_set(set(islice(values, 100)), level)

    def repr_frozenset(self, values, level):
        return super().repr_frozenset(frozenset(islice(values, 100)), level)


SHORT = ShortText()
SHORT.maxstring = SHORT.maxother = SHORT.maxlong = 200  # characters
SHORT.maxlevel = 3
HEX_DIGITS = "0123456789abcdefABCDEF"
# They tell nothing when somebody looks for a fault.
CODE_TYPES = (type, ModuleType, FunctionType, MethodType, BuiltinFunctionType)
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


def names_in(frame):
    """Outside of functions, Python 3.12 takes the variable of a comprehension away when somebody
    reads `f_locals` meanwhile."""
    has_comprehension = not frame.f_code.co_flags & 1 and frame.f_code.co_varnames
    return {**frame.f_globals, **({} if has_comprehension else frame.f_locals)}


def read_value(reading, names):
    """Takes a compiled expression, or a plain name, perhaps with a field: that runs no code."""
    if not isinstance(reading, str):
        return eval(reading, {"__builtins__": NAMES}, names)
    name, _, field = reading.partition(".")
    return object.__getattribute__(names[name], "__dict__")[field] if field else names[name]


def value_text(value):
    """As Python would show it, but short and without addresses, so that equal values read alike."""
    try:
        text = SHORT.repr(value)
    except Exception:
        text = "<%s>" % type(value).__name__
    first, *others = text.split(" at 0x")
    return first + "".join(other.lstrip(HEX_DIGITS) for other in others)


def named_values(names, frame):
    """As "a=1, b=2". What has no value yet is left out."""
    known = names_in(frame)
    return ", ".join("%s=%s" % (name, value_text(known[name])) for name in names if name in known)


def error_text(error):
    """Not the error itself: that would hold the variables of all functions that it has left."""
    try:
        return "%s: %s" % (type(error).__name__, error)
    except Exception:
        return type(error).__name__
