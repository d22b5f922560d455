"""Which files belong to the program, and what of them has run."""
import os
import sys
from _thread import get_ident
from io import open  # programs that test themselves replace the one in `builtins`
from itertools import count
from os.path import isfile, join, realpath

from report_file import ReportFile

# Python 3.8 ends the program when this error is caught near the place where it arose.
TOO_DEEP = RecursionError if sys.version_info >= (3, 9) else ()
# What a program gets from locals() would show later changes, too, when somebody reads `f_locals`;
# before Python 3.11, each call of a trace function does.
SHARES_LOCALS = sys.version_info < (3, 13)
COPIES_LOCALS = sys.version_info < (3, 11)
FOREIGN_FOLDERS = {"site-packages", "dist-packages", "venv", ".venv", "node_modules"}


class TracedFile:
    def __init__(self, number, path, is_target):
        self.number = number
        self.path = path
        self.is_target = is_target  # calls are told only of one file
        self.lines = set()  # that ran
        self.last_lines = set()  # of functions that must not be followed further
        with open(path, "rb") as file:
            self.source = file.read().splitlines()  # now, since the user goes on editing
        self.locals_lines = set(filter(self.takes_locals, range(1, len(self.source) + 1)))

    def takes_locals(self, line):
        text = self.source[line - 1]
        return SHARES_LOCALS and (b"locals" in text or b"vars()" in text)

    def is_definition(self, line):
        text = b"".join(self.source[line - 1 : line])
        return text.lstrip().startswith((b"def ", b"async def "))

    def definition_line(self, code):
        """The line of `def`: the code itself begins with its first decorator."""
        lines = range(code.co_firstlineno, len(self.source) + 1)
        return next(filter(self.is_definition, lines), code.co_firstlineno)


class TracedProgram:
    def __init__(self, settings, launcher_folder):
        self.report = ReportFile(settings["report"])
        self.runs_whole = bool(settings.get("whole"))
        self.target = settings["target"]
        self.root = join(settings["root"], "")
        # Both may lie in the project, as when that is the user's home folder.
        self.foreign = tuple(
            join(realpath(folder), "")
            for folder in (os.path.dirname(os.__file__), launcher_folder)
            if not self.root.startswith(realpath(folder))
        )
        self.files = {}  # by the names in the code; None for those of others
        self.calls = set()
        self.call_numbers = count(1)
        self.targets = None
        if settings["targets"]:
            from followed_targets import FollowedTargets

            self.targets = FollowedTargets(self, settings["targets"])

    def file_of(self, code):
        try:
            return self.files[code.co_filename]
        except KeyError:
            return self.learn_file(code.co_filename)

    def learn_file(self, name):
        file = None
        try:
            path = realpath(name)
            if (path == self.target or self.is_own(path)) and isfile(path):
                number = hash(path) % 2**31  # the same in forked children, which report here, too
                file = TracedFile(number, path, path == self.target)
                self.report.write("file %d %s" % (file.number, path))
        except (OSError, ValueError):  # a name made up by the program, in a folder that is gone
            pass
        self.files[name] = file
        return file

    def is_own(self, path):
        return (
            path.startswith(self.root)
            and not path.startswith(self.foreign)
            and FOREIGN_FOLDERS.isdisjoint(path[len(self.root) :].split(os.sep))
        )

    def add_line(self, file, line):
        """Tells whether it has run for the first time."""
        lines = file.last_lines if COPIES_LOCALS and line in file.locals_lines else file.lines
        if line in lines:
            return False
        lines.add(line)
        if line:  # an empty file has a line 0
            self.report.write("ran %d %d" % (file.number, line))
        return True

    def add_call(self, code, caller):
        """Tells whether this function of the target file was never called from that line before."""
        file = self.file_of(code)
        call = self.target_line(caller), code.co_firstlineno, code.co_name
        if not file.is_target or not is_function(code) or call in self.calls:
            return False
        numbers = next(self.call_numbers), get_ident(), code.co_name
        edge = call[0], file.definition_line(code)
        self.report.write("settrace_call : %d %d %s %d %d" % (numbers + edge))
        self.calls.add(call)
        return True

    def target_line(self, frame):
        """The line at which a frame is, or -1 when that is not in the target file."""
        file = frame and self.file_of(frame.f_code)
        return frame.f_lineno or -1 if file and file.is_target else -1


def ends_program(error):
    """When it is caught here."""
    return not TOO_DEEP and isinstance(error, RecursionError)


def has_own_class(code):
    """A class that sets `__class__` and calls super(): Python forgets what it has set when somebody
    reads the variables meanwhile."""
    return "__class__" in code.co_cellvars and "__class__" in code.co_names


def is_function(code):
    """Made by `def`: neither a module, a class, a lambda nor a comprehension."""
    return code.co_flags & 1 and code.co_name[0] != "<"
