"""Runs a Python file and reports what ran:  python3 trace_launcher.py SETTINGS [arguments].

It only prepares the run. Then this process becomes the program, started as `python3 FILE` would
start it, and Python runs sitecustomize.py before the program: that follows it.
"""
import runpy
import site
import sys

# Python has them before `python3 -m` looks for a package.
TAKEN_NAMES = {*sys.builtin_module_names, *sys.modules}

import ast
import json
import marshal
import os
from importlib.machinery import PathFinder

FOLDER = os.path.dirname(os.path.abspath(__file__))
LIBRARY = os.path.dirname(os.__file__)


def read_settings(path):
    with open(path, encoding="utf-8") as file:
        settings = json.load(file)
    os.unlink(path)
    # The window knows files by their real paths.
    settings["root"] = os.path.realpath(settings["root"])
    settings["target"] = os.path.realpath(settings.get("target") or settings["run"])
    settings["package"], settings["folder"] = find_package(settings["run"])
    return settings


def find_package(run):
    """The package that `run` is the program of, if any, and the folder where imports begin."""
    path = os.path.realpath(run)
    own_folder, name = os.path.split(path)
    folder = own_folder
    packages = []
    while name == "__main__.py" and is_package(folder):
        folder, package = os.path.split(folder)
        packages.insert(0, package)
    if packages and is_written_for_package(path, folder, packages[0]):
        return ".".join(packages), folder
    return "", own_folder


def is_written_for_package(path, folder, package):
    """Whether a __main__.py needs `python3 -m PACKAGE`, which knows relative imports.

    `python3 FILE` finds neighbours by their plain names, even before those of Python's library.
    """
    names = imported_names(path)
    hides_library = is_in_library(package)
    if package in names and not hides_library:
        names |= imported_names(os.path.join(folder, package, "__init__.py"))
    for name in names:
        if name[0] == "." or name.startswith(package + ".") and has_module(folder, name):
            return True
    own_folder = os.path.dirname(path)
    return not hides_library and not any(has_module(own_folder, name) for name in names)


def is_package(folder):
    """Whether Python could import it: not with a dot in its name or in place of a loaded module."""
    name = os.path.basename(folder)
    can_be_named = name and "." not in name and name not in TAKEN_NAMES
    return can_be_named and os.path.isfile(os.path.join(folder, "__init__.py"))


def imported_names(path):
    """The modules that a file imports, and what it takes from them, which may be modules, too."""
    try:
        with open(path, "rb") as file:
            tree = ast.parse(file.read())
    except Exception:  # the program will tell
        return set()
    names = set()
    for node in ast.walk(tree):
        if isinstance(node, ast.Import):
            names.update(alias.name for alias in node.names)
        elif isinstance(node, ast.ImportFrom):
            module = "." * node.level + (node.module or "")
            names.update([module, *(module + "." + alias.name for alias in node.names)])
    return names


def has_module(folder, name):
    path = os.path.join(folder, *name.split("."))
    return os.path.isfile(path + ".py") or os.path.isfile(os.path.join(path, "__init__.py"))


def is_in_library(name):
    folders = [LIBRARY, os.path.join(LIBRARY, "lib-dynload")]
    return PathFinder.find_spec(name, folders) is not None


def add_targets(settings):
    """What is to be watched beyond lines and calls needs the syntax trees of the files."""
    keys = ("paths", "starts", "inside", "chains", "watches", "locals", "attributes", "stops")
    settings["targets"] = None
    if any(settings.get(key) for key in keys):
        sys.dont_write_bytecode = True
        sys.path.insert(0, FOLDER)
        from target_plan import plan_targets

        settings["targets"] = plan_targets(settings)


def write_plan(settings, path):
    settings["python_path"] = os.environ.get("PYTHONPATH")
    add_targets(settings)
    with open(path, "wb") as file:
        marshal.dump(settings, file)


def tell_problem(error):
    reason = "%s: %s" % (type(error).__name__, error)
    os.write(2, ("Running without tracing / 未追踪运行: %s\n" % reason).encode())


def import_first(folder):
    others = os.environ.get("PYTHONPATH")
    os.environ["PYTHONPATH"] = folder + os.pathsep + others if others else folder


def main():
    plan_path = os.path.abspath(sys.argv[1])
    settings = read_settings(plan_path)
    try:
        write_plan(settings, plan_path)
        os.environ["PROGRAM_TRACE_PLAN"] = plan_path
        import_first(FOLDER)
    except Exception as error:
        tell_problem(error)
        if settings["package"]:  # else sitecustomize.py has Python find it
            import_first(settings["folder"])
    program = ["-m", settings["package"]] if settings["package"] else [settings["run"]]
    os.execv(sys.executable, [sys.executable, *program, *sys.argv[2:]])


if __name__ == "__main__":
    main()
