"""Python runs this before the program, begins to follow it, and leaves nothing it could see."""
import sys

KNOWN = set(sys.modules)
WROTE_BYTECODE = not sys.dont_write_bytecode
sys.dont_write_bytecode = True

import marshal
import os

FOLDER = os.path.dirname(__file__)


class PackageFolder:
    """`python3 -m` looks for the package in the working folder, but it may lie elsewhere."""

    def __init__(self, package, folder):
        self.name = package.partition(".")[0]
        self.folder = folder

    def find_spec(self, name, path=None, target=None):
        if name == self.name:
            sys.meta_path.remove(self)
            sys.path[0] = self.folder


def take_settings():
    path = os.environ.pop("PROGRAM_TRACE_PLAN")
    with open(path, "rb") as file:
        settings = marshal.load(file)
    os.unlink(path)
    # Programs that this one starts must not be followed in its place.
    del os.environ["PYTHONPATH"]
    if settings["python_path"] is not None:
        os.environ["PYTHONPATH"] = settings["python_path"]
    return settings


def forget_modules(folder):
    """The program may have a reprlib.py of its own, and expects that one."""
    for name in set(sys.modules) - KNOWN - set(sys.builtin_module_names):
        place = os.path.join(folder, name.partition(".")[0])
        is_launcher = os.path.dirname(getattr(sys.modules[name], "__file__", None) or "") == FOLDER
        is_hidden = os.path.isfile(place + ".py") or os.path.isfile(place + "/__init__.py")
        if is_launcher or is_hidden:
            del sys.modules[name]


def follow_program():
    settings = take_settings()
    if settings["package"]:
        sys.meta_path.insert(0, PackageFolder(settings["package"], settings["folder"]))
    for stream in (sys.stdout, sys.stderr):
        if stream is not None:
            stream.reconfigure(line_buffering=True)  # as in a terminal
    from traced_program import TracedProgram

    program = TracedProgram(settings, FOLDER)
    followers = []
    if hasattr(sys, "monitoring"):
        import monitored_lines

        followers.append(monitored_lines.follow)
    if settings["targets"] or not followers:
        import traced_threads

        followers.append(traced_threads.follow)
    forget_modules(settings["folder"])
    for follow in followers:
        follow(program)


try:
    if "PROGRAM_TRACE_PLAN" in os.environ:  # else this is an interpreter inside the program
        follow_program()
finally:
    sys.path.remove(FOLDER)
    sys.path_importer_cache.pop(FOLDER, None)
    sys.dont_write_bytecode = not WROTE_BYTECODE
    # The system may have a module of this name, too.
    sys.modules.pop(__name__, None)
    import sitecustomize
