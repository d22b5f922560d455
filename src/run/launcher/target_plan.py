"""Finds in the files what a run is to watch, before the program starts."""
import ast
import os
from importlib.util import decode_source

from readable_expressions import compile_reading

VALUE = "After line local value"
NO_LINES = 0, -1


def plan_targets(settings):
    watches = PlannedWatches(settings["target"])
    for path, lines in settings.get("stops", {}).items():
        watches.add_stops(os.path.realpath(path), lines)
    for name in settings.get("attributes", []):
        watches.add_attribute(*name.partition(".")[::2])
    for line, names in settings.get("locals", []):
        for name in names:
            watches.add_expression(line, VALUE, name, name)
    for line, expressions in settings.get("watches", []):
        for text in expressions:
            watches.add_expression(line, "eval expresstion", text.strip(), text)
    begins = find_beginnings(watches.target.tree)
    return {
        "watches": watches.by_file,
        "errors": watches.errors,
        "starts": {begins.get(line) or line: line for line in settings.get("starts", [])},
        **{
            key: {begins.get(function) or function for function in settings.get(key, [])}
            for key in ("inside", "chains")
        },
        **plan_paths(watches.target, begins, settings.get("paths", [])),
    }


def find_beginnings(tree):
    """By line and name of each class where a call of it begins to run, or None when elsewhere."""
    return {
        key: next(
            (part.lineno for part in node.body if getattr(part, "name", "") == "__init__"), None
        )
        for node in ast.walk(tree)
        if isinstance(node, ast.ClassDef)
        for key in (node.lineno, node.name)
    }


def plan_paths(file, begins, paths):
    # Nobody sees the call of a class that has no `__init__`, so its step is left out.
    asked_paths = [
        [line for line in path if begins.get(line, line)] for path in paths if len(path) > 1
    ]
    paths = [[begins.get(line, line) for line in path] for path in asked_paths]
    lines = {line for path in paths for line in path}
    functions = (ast.FunctionDef, ast.AsyncFunctionDef)
    definitions = {node.lineno for node in ast.walk(file.tree) if isinstance(node, functions)}
    return {
        "paths": paths,
        "asked_paths": asked_paths,
        "definitions": lines & definitions,
        "last_lines": {line: file.last_lines.get(line, line) for line in lines},
        "branches": find_branches(file, lines),
    }


class ParsedFile:
    """With an empty syntax tree when it has none."""

    def __init__(self, path):
        self.path = path
        try:
            with open(path, "rb") as file:
                self.source = decode_source(file.read())
            self.tree = ast.parse(self.source)
        except Exception:  # the program will tell
            self.source, self.tree = "", ast.Module([], [])
        # Of the statements that begin on a line: before it, their values are not known.
        self.last_lines = {}
        for node in ast.walk(self.tree):
            if isinstance(node, ast.stmt) and not hasattr(node, "body"):
                last_line = max(node.end_lineno, self.last_lines.get(node.lineno, 0))
                self.last_lines[node.lineno] = last_line


class PlannedWatches:
    """Expressions to read after a line has run, by file and line."""

    def __init__(self, target):
        self.target = ParsedFile(target)
        self.by_file = {}
        self.errors = []

    def add_expression(self, line, kind, text, expression):
        try:
            self.add(self.target, line, kind, text, compile_reading(expression))
        except Exception as error:  # anything can come from outside
            self.errors.append("eval err: lineno %d %s error:%s" % (line, text, error))

    def add(self, file, line, kind, text, reading):
        lines = self.by_file.setdefault(file.path, {})
        _, watches = lines.setdefault(line, (file.last_lines.get(line, line), []))
        if all(known[:2] != (kind, text) for known in watches):  # asked for in two ways
            watches.append((kind, text, reading))

    def add_stops(self, path, lines):
        is_target = path == self.target.path
        file = self.target if is_target else ParsedFile(path)
        mark = "" if is_target else " [%s]" % os.path.basename(path)
        for line, name in sorted(names_on_lines(file.tree, lines)):
            self.add(file, line, VALUE, name + mark, name)

    def add_attribute(self, class_name, attribute):
        is_private = attribute.startswith("__") and not attribute.endswith("__")
        name = "_%s%s" % (class_name.lstrip("_"), attribute) if is_private else attribute
        for line, owner in sorted(find_changes(self.target.tree, class_name, attribute)):
            self.add_expression(line, VALUE, owner + "." + attribute, owner + "." + name)


def names_on_lines(tree, lines):
    names = set()
    for node in ast.walk(tree):
        if getattr(node, "lineno", None) not in lines:
            continue
        if isinstance(node, ast.Name):
            names.add((node.lineno, node.id))
        elif isinstance(node, ast.Attribute) and isinstance(node.value, ast.Name):
            names.add((node.lineno, "%s.%s" % (node.value.id, node.attr)))
        elif isinstance(node, (ast.FunctionDef, ast.AsyncFunctionDef)):
            parameters = (part for part in ast.walk(node.args) if isinstance(part, ast.arg))
            names.update((node.lineno, parameter.arg) for parameter in parameters)
        elif isinstance(node, ast.ExceptHandler) and node.name:
            names.add((node.lineno, node.name))
    return names


def find_changes(tree, class_name, attribute):
    """The lines in a class that change an attribute, each with the name before the dot."""
    classes = (node for node in ast.walk(tree) if isinstance(node, ast.ClassDef))
    return {
        (node.lineno, node.value.id)
        for body in classes
        if body.name == class_name
        for node in ast.walk(body)
        if isinstance(node, ast.Attribute)
        and node.attr == attribute
        and isinstance(node.ctx, ast.Store)
        and isinstance(node.value, ast.Name)
    }


def find_branches(file, lines):
    """Where the way to one of the lines can turn off, and what it means when it does."""
    branches = []
    rests = find_rests(file.tree)
    for node in ast.walk(file.tree):
        if isinstance(node, (ast.If, ast.While)):
            condition, outcomes = node.test, ("is false", "is true")
        elif isinstance(node, (ast.For, ast.AsyncFor)):
            condition, outcomes = node.iter, ("has no further element", "has a further element")
        else:
            continue
        body, orelse, rest = lines_of(node.body), lines_of(node.orelse), rests.get(node, NO_LINES)
        # Whoever wants to get to the first lines has to go on in the second ones.
        ways = [(body, body, outcomes[0]), (orelse, orelse, outcomes[1])]
        if ends_in_jump(node.body):
            ways.append((rest, (body[1] + 1, rest[1]), outcomes[1]))
        if ends_in_jump(node.orelse):
            ways.append((rest, body, outcomes[0]))
        for wanted, way, outcome in ways:
            if any(wanted[0] <= line <= wanted[1] for line in lines):
                text = ast.get_source_segment(file.source, condition)
                header = node.lineno, condition.end_lineno
                outcome = "%s %s" % (text, outcome)
                branches.append((header, wanted, way, outcome, names_of_values(condition)))
    return branches


def find_rests(tree):
    """The lines that follow each "if" in its block, which a jump out of it leaves out."""
    rests = {}
    for parent in ast.walk(tree):
        for block in (getattr(parent, "body", None), getattr(parent, "orelse", None)):
            for node in block if isinstance(block, list) else ():
                if isinstance(node, ast.If):
                    is_last = isinstance(parent, ast.If) and node is block[-1]
                    rest = node.end_lineno + 1, block[-1].end_lineno
                    rests[node] = rests.get(parent, NO_LINES) if is_last else rest
    return rests


def ends_in_jump(block):
    return bool(block) and isinstance(block[-1], (ast.Return, ast.Raise, ast.Break, ast.Continue))


def lines_of(block):
    return (block[0].lineno, block[-1].end_lineno) if block else NO_LINES


def names_of_values(condition):
    """Without those of the functions that it calls."""
    parts = list(ast.walk(condition))
    functions = [part.func for part in parts if isinstance(part, ast.Call)]
    names = {part.id for part in parts if isinstance(part, ast.Name) and part not in functions}
    return sorted(names)
