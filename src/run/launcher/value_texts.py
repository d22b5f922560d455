"""Writes values down, short and without addresses, so that equal values read alike.

This runs none of the program's code: a method could wait for a lock that the program holds just
now, ask a database, or count its calls.
"""
import os
from _functools import partial
from collections import deque
from itertools import islice
from types import BuiltinFunctionType, FunctionType, GetSetDescriptorType, MemberDescriptorType
from types import MethodType, ModuleType, WrapperDescriptorType

from traced_program import ends_program

# They tell nothing when somebody looks for a fault.
CODE_TYPES = (type, ModuleType, FunctionType, MethodType, BuiltinFunctionType)
MOST_CHARACTERS = 200
MOST_PARTS = 6
DEEPEST = 3
HEX_DIGITS = "0123456789abcdefABCDEF"

# What Python itself knows of a class. `kind.__name__` could be the program's.
name_of = type.__dict__["__name__"].__get__
flags_of = type.__dict__["__flags__"].__get__
order_of = type.__dict__["__mro__"].__get__
members_of = type.__dict__["__dict__"].__get__
HOLDS_OTHERS = 1 << 14  # in the flags: the garbage collector looks into such values

NUMBERS = {id(kind) for kind in (int, float, complex, bool, type(None), type(...), range)}
NUMBER_TEXTS = int.__repr__, float.__repr__, complex.__repr__  # also of classes made from these
SORTED = {id(kind) for kind in (int, float, str, bytes)}
BRACKETS = {list: "[]", tuple: "()", dict: "{}", set: "{}", frozenset: "{}", deque: "[]"}
BASES = {id(base): base for base in (str, bytes, bytearray, *BRACKETS)}
NAMELESS = {id(kind) for kind in (list, tuple, dict, set)}
# The texts of their classes come from what they hold and from nothing else.
PLAIN_MODULES = {"_thread", "array", "decimal", "fractions", "ipaddress", "re", "uuid"}
PLAIN_MODULES |= {"pathlib", "pathlib._local"}
LIBRARY = os.path.dirname(os.__file__)


def value_text(value):
    try:
        return text_of(value, DEEPEST)
    except Exception as error:  # another thread can change it meanwhile
        if ends_program(error):
            raise
        return "<%s>" % name_of(type(value))


def text_of(value, levels):
    kind = type(value)
    if id(kind) in NUMBERS:
        return shortened(repr(value))
    base = BASES.get(id(kind)) or base_of(kind)
    if base in BRACKETS:
        return container_text(value, kind, base, levels)
    if base:
        return string_text(value, base)
    if issubclass(kind, CODE_TYPES):
        return code_text(value, kind, levels)
    return object_text(value, kind, levels)


def base_of(kind):
    return next((base for base in BASES.values() if issubclass(kind, base)), None)


def shortened(text):
    if len(text) <= MOST_CHARACTERS:
        return text
    half = MOST_CHARACTERS // 2 - 2
    return text[:half] + "..." + text[-half - 1 :]


def string_text(value, base):
    part = base.__getitem__
    if base.__len__(value) <= 2 * MOST_CHARACTERS:
        return shortened(repr(part(value, slice(None))))
    ends = slice(MOST_CHARACTERS), slice(-MOST_CHARACTERS, None)
    return shortened(repr(part(value, ends[0]) + part(value, ends[1])))


def container_text(value, kind, base, levels):
    names = member_of(kind, "_fields") if base is tuple else None
    if type(names) is tuple:  # a named tuple
        return name_of(kind) + fields_text(zip(names, tuple.__iter__(value)), levels)
    left, right = BRACKETS[base]
    count = base.__len__(value)
    if levels <= 0 and count:
        text = left + "..." + right
    elif base is dict:
        values = in_order(islice(dict.items(value), 100), lambda item: item[0])
        parts = ("%s: %s" % tuple(text_of(part, levels - 1) for part in item) for item in values)
        text = left + listed(parts, count) + right
    else:
        values = islice(base.__iter__(value), 100)
        if base in (set, frozenset):
            values = in_order(values, lambda value: value)
        text = left + listed((text_of(part, levels - 1) for part in values), count)
        text += "," + right if base is tuple and count == 1 else right
    if id(kind) in NAMELESS:
        return text if count or base is not set else "set()"
    return "%s(%s)" % (name_of(kind), text)


def listed(parts, count):
    return ", ".join([*islice(parts, MOST_PARTS), *["..."][: count > MOST_PARTS]])


def in_order(values, key):
    """Only where comparing is Python's own."""
    values = list(values)
    kinds = {id(type(key(value))) for value in values}
    return sorted(values, key=key) if len(kinds) == 1 and kinds <= SORTED else values


def code_text(value, kind, levels):
    if issubclass(kind, MethodType):
        return text_of(value.__func__, levels)
    if issubclass(kind, ModuleType):
        return "<module %r>" % ModuleType.__dict__["__dict__"].__get__(value).get("__name__")
    base = next(base for base in CODE_TYPES if issubclass(kind, base))
    return without_addresses(base.__repr__(value))


def without_addresses(text):
    first, *others = text.split(" at 0x")
    return first + "".join(other.lstrip(HEX_DIGITS) for other in others)


def object_text(value, kind, levels):
    method = member_of(kind, "__repr__")
    if method is object.__repr__:
        return without_addresses(object.__repr__(value))
    if is_builtin(method) and method in NUMBER_TEXTS:
        return shortened(method(value))
    if has_plain_text(value, kind, method):
        return shortened(without_addresses(repr(value)))
    if issubclass(kind, BaseException) and is_builtin(method):
        values = BaseException.args.__get__(value)
        return name_of(kind) + container_text(values, tuple, tuple, levels).replace(",)", ")")
    if issubclass(kind, partial):  # which tells when somebody has asked for its `__dict__`
        return name_of(kind) + fields_text(slots_of(value, kind).items(), levels)
    fields = {} if is_builtin(method) else slots_of(value, kind)
    fields.update(field_of(value, kind, "__dict__") or {})
    if "_name_" in fields and "_value_" in fields:  # of an enumeration
        return "%s.%s" % (name_of(kind), fields["_name_"])
    if not fields and is_builtin(method):
        return "<%s object>" % name_of(kind)
    return name_of(kind) + fields_text(fields.items(), levels)


def has_plain_text(value, kind, method):
    """Whether repr() runs only code of Python, or of numpy, that calls none of the program's."""
    if members_of(kind).get("__module__") in PLAIN_MODULES:
        is_function = type(method) is FunctionType
        return is_builtin(method) or is_function and comes_from_python(method)
    if not is_builtin(method) or flags_of(kind) & HOLDS_OTHERS:
        return False
    # Two hold others nevertheless: times with a zone, and arrays of objects.
    zone, items = (field_of(value, kind, name) for name in ("tzinfo", "dtype"))
    has_objects = getattr(items, "hasobject", False)
    return is_builtin(member_of(type(zone), "__repr__")) and not has_objects


def is_builtin(method):
    return type(method) is WrapperDescriptorType


def comes_from_python(function):
    return function.__code__.co_filename.startswith(LIBRARY)


def member_of(kind, name):
    """Without running anything, as getattr() would."""
    owners = (members_of(base) for base in order_of(kind))
    return next((members[name] for members in owners if name in members), None)


def field_of(value, kind, name):
    member = member_of(kind, name)
    is_field = type(member) in (GetSetDescriptorType, MemberDescriptorType)
    return member.__get__(value) if is_field else None


def slots_of(value, kind):
    slots = {}
    for base in reversed(order_of(kind)):
        for name, member in members_of(base).items():
            if type(member) is MemberDescriptorType and name[:2] != "__":
                try:
                    slots[name] = member.__get__(value)
                except AttributeError:  # it has no value yet
                    pass
    return slots


def fields_text(fields, levels):
    if levels <= 0:
        return "(...)"
    fields = list(fields)
    parts = ("%s=%s" % (name, text_of(value, levels - 1)) for name, value in fields)
    return "(%s)" % listed(parts, len(fields))
