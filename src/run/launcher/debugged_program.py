"""Connects the program with the window, which then leads it from line to line."""
import builtins
import itertools
import os
import sys
import threading
from importlib.machinery import BuiltinImporter, FrozenImporter, PathFinder, SourceFileLoader

from report_file import ReportFile

SERVER_NAMES = ("debugpy", "pydev", "_pydev")
# Those in whose place the program has its own. Python is still importing `site`, for which other
# threads would have to wait.
server_modules = {"site": sys.modules["site"]}


def import_for_server(name, globals=None, locals=None, fromlist=(), level=0):
    """The debug server imports while the program runs, too, and never means the program's files."""
    if level == 0 and name in server_modules:
        return server_modules[name if fromlist else name.partition(".")[0]]
    return __import__(name, globals, locals, fromlist, level)


SERVER_BUILTINS = dict(vars(builtins), __import__=import_for_server)


class ServerLoader(SourceFileLoader):
    def exec_module(self, module):
        module.__builtins__ = SERVER_BUILTINS
        super().exec_module(module)


class ServerFinder:
    @staticmethod
    def find_spec(name, path=None, target=None):
        spec = PathFinder.find_spec(name, path) if name.startswith(SERVER_NAMES) else None
        if spec and isinstance(spec.loader, SourceFileLoader):
            spec.loader = ServerLoader(name, spec.origin)
        return spec


def wait_for_window(settings, program_path, known):
    """Gives the names of the modules that the program may find loaded."""
    environment = set(os.environ)
    os.environ["PYDEVD_DISABLE_FILE_VALIDATION"] = "1"  # or it begins with a warning
    finders = sys.meta_path[:]
    try:
        sys.meta_path[:] = [ServerFinder, BuiltinImporter, FrozenImporter, PathFinder]
        sys.path += program_path  # at the end, where it hides nothing of Python
        import debugpy

        debugpy.configure(subProcess=False)
        debugpy.connect(("127.0.0.1", settings["port"]), access_token=settings["access_token"])
        debugpy.wait_for_client()
        let_children_go(ReportFile(settings["report"]))
        threading._counter = itertools.count(1).__next__  # of threads without a name
    except Exception as error:  # the program must not run on its own
        os.write(2, ("%s: %s\n" % (type(error).__name__, error)).encode())
        os._exit(1)
    added = [finder for finder in sys.meta_path if finder not in [*finders, ServerFinder]]
    sys.meta_path[:] = finders + added
    for name in set(os.environ) - environment:
        del os.environ[name]
    set_apart([settings["folder"], *program_path], known)
    return set(sys.modules) - {__name__, ReportFile.__module__}


def set_apart(program_path, known):
    """The program imports its own files, though the server has loaded others of these names."""
    loaded = {name.partition(".")[0] for name in sys.modules}
    for package in loaded - known - set(sys.builtin_module_names):
        own = PathFinder.find_spec(package, program_path)
        if own and own.loader and own.origin != getattr(sys.modules[package], "__file__", None):
            for name in [name for name in sys.modules if name.partition(".")[0] == package]:
                server_modules[name] = sys.modules.pop(name)


def let_children_go(report):
    """A forked process has no window, and would wait for it at its first breakpoint."""
    import pydevd
    import pydevd_tracing

    def tell():
        if report.allows(1, "fork"):
            report.write("fork")

    def let_go():
        if getattr(pydevd, "PYDEVD_USE_SYS_MONITORING", False):
            pydevd.pydevd_sys_monitoring.stop_monitoring(all_threads=True)
        else:
            pydevd_tracing.SetTrace(None)
            threading.settrace(None)
        pydevd.set_global_debugger(None)

    os.register_at_fork(after_in_parent=tell, after_in_child=let_go)
