"""Finds in the files what a run is to watch, before the program starts."""
import ast
import os
from importlib.util import decode_source

from readable_expressions import compile_reading


def plan_targets(settings):
    watches = PlannedWatches(settings["target"])
    for path, lines in settings.get("stops", {}).items():
        watches.add_stops(os.path.realpath(path), lines)
    for name in settings.get("attributes", []):
        watches.add_attribute(*name.partition(".")[::2])
    for line, names in settings.get("locals", []):
        watches.add_all("After line local value", line, names)
    for line, expressions in settings.get("watches", []):
        watches.add_all("eval expresstion", line, expressions)
    return {
        "watches": watches.by_file,
        "errors": watches.errors,
        **{key: set(settings.get(key, [])) for key in ("starts", "inside", "chains")},
        **plan_paths(watches.target, [path for path in settings.get("paths", []) if len(path) > 1]),
    }


def plan_paths(file, paths):
    lines = {line for path in paths for line in path}
    functions = (ast.FunctionDef, ast.AsyncFunctionDef)
    definitions = {node.lineno for node in ast.walk(file.tree) if isinstance(node, functions)}
    return {
        "paths": paths,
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
        except (OSError, SyntaxError, ValueError):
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

    def add(self, file, line, watch):
        lines = self.by_file.setdefault(file.path, {})
        if line not in lines:
            lines[line] = file.last_lines.get(line, line), []
        if all(known[:2] != watch[:2] for known in lines[line][1]):  # asked for in two ways
            lines[line][1].append(watch)

    def add_all(self, kind, line, texts):
        for text in texts:
            try:
                self.add(self.target, line, (kind, text.strip(), compile_reading(text), False))
            except Exception as error:  # anything can come from outside
                self.errors.append("eval err: lineno %d %s error:%s" % (line, text, error))

    def add_stops(self, path, lines):
        is_target = path == self.target.path
        file = self.target if is_target else ParsedFile(path)
        mark = "" if is_target else " [%s]" % os.path.basename(path)
        for line, name in sorted(names_on_lines(file.tree, lines)):
            watch = "After line local value", name + mark, compile_reading(name), True
            self.add(file, line, watch)

    def add_attribute(self, class_name, attribute):
        for line, owner in sorted(find_changes(self.target.tree, class_name, attribute)):
            text = "%s.%s" % (owner, attribute)
            is_private = attribute.startswith("__") and not attribute.endswith("__")
            name = "_%s%s" % (class_name.lstrip("_"), attribute) if is_private else attribute
            watch = "After line local value", text, compile_reading("%s.%s" % (owner, name)), False
            self.add(self.target, line, watch)


def names_on_lines(tree, lines):
    names = set()
    for node in ast.walk(tree):
        if isinstance(node, ast.Name) and node.lineno in lines:
            names.add((node.lineno, node.id))
        elif isinstance(node, (ast.FunctionDef, ast.AsyncFunctionDef)) and node.lineno in lines:
            parameters = (part for part in ast.walk(node.args) if isinstance(part, ast.arg))
            names.update((node.lineno, parameter.arg) for parameter in parameters)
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
    for node in ast.walk(file.tree):
        if isinstance(node, (ast.If, ast.While)):
            condition, outcomes = node.test, ("is false", "is true")
        elif isinstance(node, (ast.For, ast.AsyncFor)):
            condition, outcomes = node.iter, ("has no further element", "has a further element")
        else:
            continue
        for body, outcome in zip((node.body, node.orelse), outcomes):
            span = (body[0].lineno, body[-1].end_lineno) if body else (0, -1)
            if any(span[0] <= line <= span[1] for line in lines):
                text = ast.get_source_segment(file.source, condition)
                header = node.lineno, condition.end_lineno
                outcome = "%s %s" % (text, outcome)
                branches.append((header, span, outcome, names_of_values(condition)))
    return branches


def names_of_values(condition):
    """Without those of the functions that it calls."""
    parts = list(ast.walk(condition))
    functions = [part.func for part in parts if isinstance(part, ast.Call)]
    names = {part.id for part in parts if isinstance(part, ast.Name) and part not in functions}
    return sorted(names)
