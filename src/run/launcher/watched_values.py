"""Reads values of the program without changing it, and writes them down."""
import builtins
import operator
import reprlib
from types import BuiltinFunctionType, FunctionType, MethodType, ModuleType

SHORT = reprlib.Repr()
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


def read_value(expression, frame):
    names = {**frame.f_globals, **frame.f_locals}
    return eval(expression, {"__builtins__": NAMES}, names)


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
    known = {**frame.f_globals, **frame.f_locals}
    return ", ".join("%s=%s" % (name, value_text(known[name])) for name in names if name in known)


def error_text(error):
    """Not the error itself: that would hold the variables of all functions that it has left."""
    try:
        return "%s: %s" % (type(error).__name__, error)
    except Exception:
        return type(error).__name__
