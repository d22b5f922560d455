"""Reads Python source for the program that started this process.

A question comes over standard input: the number of a node and the size of a text, then the text in
UTF-8. The answer is the node's source, made anew. With -1 for the node it is the text's whole syntax
tree, and with -2 nothing but the reason why Python would not run the text, if there is one. The names
of Kind and Field in python_syntax.h stand in the arguments; their places there are the numbers that
this script answers with.
"""

import ast
import functools
import gc
import struct
import sys
import threading
from array import array

kind_names, field_names = (names.split(",") for names in sys.argv[1:])
classes = [c for c in vars(ast).values() if isinstance(c, type) and issubclass(c, ast.AST)]
kinds = {c: kind_names.index(c.__name__) if c.__name__ in kind_names else 0 for c in classes}
kinds[type(None)] = 0  # the context of a node that has none
fields = {
    c: [(f, field_names.index(f) if f in field_names else 0) for f in c._fields if f != "ctx"]
    for c in classes
}
# In the order of SyntaxNode::ValueType, which begins with None.
value_types = {str: 1, bytes: 2, int: 3, float: 4, complex: 5, bool: 6, type(...): 7}


def value_text(value):
    if isinstance(value, str):
        return value
    if isinstance(value, bytes):
        return value.decode("latin-1")
    try:
        return repr(value)
    except ValueError:  # Python refuses to write out very long integers
        return hex(value)


def parse(text):
    return compile(text, "<source>", "exec", ast.PyCF_ONLY_AST, dont_inherit=True)


def flatten(tree):
    """All nodes, each before those inside it, and what the program gets to know of them."""
    nodes, rows, values, texts = [], array("i"), array("i"), {}
    stack = [(tree, -1, 0)]
    while stack:
        node, parent, field = stack.pop()
        number = len(nodes)
        nodes.append(node)
        node_class = node.__class__
        get = node.__dict__.get
        rows.extend((kinds[node_class], kinds[get("ctx").__class__], parent, field))
        rows.extend((get("lineno", -1), get("end_lineno", -1)))
        rows.extend((get("col_offset", -1), get("end_col_offset", -1)))
        children = []
        for name, field in fields[node_class]:
            content = get(name)
            for item in content if content.__class__ is list else (content,):
                if isinstance(item, ast.AST):
                    children.append((item, number, field))
                elif item is not None:
                    text = texts.setdefault(value_text(item), len(texts))
                    values.extend((number, field, value_types[item.__class__], text))
        stack.extend(reversed(children))
    return nodes, rows, values, texts


@functools.lru_cache(maxsize=1)
def nodes_of(text):
    return flatten(parse(text))[0]


def describe(error, text):
    """Line, column in UTF-16 units and message of an error; a missing line is 0."""
    if not isinstance(error, SyntaxError):
        return (0, 0), f"{type(error).__name__}: {error}"
    line = error.lineno or 0
    before = "".join(text.split("\n")[line - 1 : line])[: max((error.offset or 0) - 1, 0)]
    return (line, len(before.encode("utf-16-le")) // 2), error.msg


def answer(rows, values, texts):
    encoded = [text.encode("utf-16-le", "surrogatepass") for text in texts]
    parts = [bytes(rows), bytes(values), bytes(array("i", map(len, encoded))), b"".join(encoded)]
    sys.stdout.buffer.write(struct.pack("=4I", *map(len, parts)) + b"".join(parts))
    sys.stdout.buffer.flush()


def answer_tree(text):
    nodes, *parts = flatten(parse(text))  # held, because freeing them can wait
    answer(*parts)


def serve():
    question = struct.Struct("=iI")
    while header := sys.stdin.buffer.read(question.size):
        node, size = question.unpack(header)
        text = sys.stdin.buffer.read(size).decode()
        try:
            if node == -1:
                answer_tree(text)
            elif node == -2:
                compile(text, "<source>", "exec", dont_inherit=True)
                answer((), (), ())
            else:
                answer((), (), [ast.unparse(nodes_of(text)[node])])
        except Exception as error:
            place, message = describe(error, text)
            answer((), array("i", place), [message])


gc.disable()  # syntax trees have no cycles, and looking for some takes a third of the time
# Python's own limits stop at code that people do write, such as a text of 1,000 added lines. Trees
# three times as deep as this number pass, which is what the program's own recursions have room for.
sys.setrecursionlimit(10_000)
threading.stack_size(512 * 1024 * 1024)
threading.Thread(target=serve).start()
