"""Python runs this before the program, begins to follow it, and leaves nothing it could see."""
import sys

KNOWN = set(sys.modules)
WROTE_BYTECODE = not sys.dont_write_bytecode
sys.dont_write_bytecode = True

import marshal
import os

FOLDER = os.path.dirname(__file__)
USER_PATH = [folder for folder in sys.path if folder != FOLDER]


class PackageFolder:
    """Has `python3 -m` find the package where it lies, and nothing in the working folder."""

    def __init__(self, package, folder):
        self.name = package.partition(".")[0]
        self.folder = folder
        self.package_folder = os.path.join(folder, *package.split("."))

    def find_spec(self, name, path=None, target=None):
        if sys.path[0] == FOLDER:  # the launcher's own imports
            return
        if name == "runpy":  # which then looks for the package
            sys.path[0] = os.path.dirname(os.__file__)
            sys.modules.pop(self.name, None)  # a module of Python that something has loaded
        elif name == self.name:
            sys.meta_path.remove(self)
            sys.path[0] = self.folder
            sys.path.append(self.package_folder)  # neighbours may be imported by plain names, too


def take_settings():
    path = os.environ.pop("PROGRAM_TRACE_PLAN")
    del os.environ["PYTHONPATH"]
    with open(path, "rb") as file:
        settings = marshal.load(file)
    os.unlink(path)
    if settings["python_path"] is not None:
        os.environ["PYTHONPATH"] = settings["python_path"]
    return settings


def follow_program():
    settings = take_settings()
    if settings["package"]:
        sys.meta_path.insert(0, PackageFolder(settings["package"], settings["folder"]))
    for stream in (sys.stdout, sys.stderr):
        if stream is not None:
            stream.reconfigure(line_buffering=True)  # as in a terminal
    standard_library = USER_PATH.index(os.path.dirname(os.__file__))
    sys.path[:] = [FOLDER, *USER_PATH[standard_library:]]
    if "port" in settings:
        from debugged_program import wait_for_window

        KNOWN.update(wait_for_window(settings, USER_PATH[:standard_library], KNOWN))
        return
    from traced_program import TracedProgram

    program = TracedProgram(settings, FOLDER)
    if hasattr(sys, "monitoring"):
        import monitored_lines as way
    else:
        import traced_threads as way
    way.follow(program)


if "PROGRAM_TRACE_PLAN" in os.environ:  # else this is an interpreter inside the program
    try:
        follow_program()
    except Exception as error:
        from trace_launcher import tell_problem

        tell_problem(error)
# The program may have a reprlib.py of its own, and expects that one.
for name in set(sys.modules) - KNOWN - set(sys.builtin_module_names):
    del sys.modules[name]
sys.path[:] = USER_PATH
sys.path_importer_cache.pop(FOLDER, None)
sys.dont_write_bytecode = not WROTE_BYTECODE
# The system may have a module of this name, too.
del sys.modules[__name__]
import sitecustomize
