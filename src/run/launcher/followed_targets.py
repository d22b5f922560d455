"""Follows the functions that hold something the user or the debug agent wants to see."""
import sys

from followed_paths import FollowedPath
from told_values import LastValues, ToldValues
from traced_program import TOO_DEEP
from watched_code import WatchedCode
from watched_values import error_text, local_values, named_values

MOST_CHAINS = 500
RENEWS_COPY = sys.version_info[:2] == (3, 11)


class FollowedTargets:
    def __init__(self, program, plan):
        self.program = program
        self.report = program.report
        self.paths = [FollowedPath(self.report, k, plan) for k in range(len(plan["paths"]))]
        self.starts = plan["starts"]
        self.steps = set(self.starts).union(*plan["paths"])
        self.places = set(self.steps)  # where a path can go on or turn off
        for (first, last), *_ in plan["branches"]:
            self.places.update(range(first, last + 1))
        self.inside = plan["inside"]
        self.chains = plan["chains"]
        last_values = LastValues(self.report)
        self.watches = {
            path: {
                line: (end, [ToldValues(last_values, line, *watch) for watch in watches])
                for line, (end, watches) in lines.items()
            }
            for path, lines in plan["watches"].items()
        }
        self.known_chains = set()
        self.codes = {}  # by id(), since code itself is slow to look up
        for error in plan["errors"]:
            self.report.write(error)

    def are_in(self, code):
        return self.watched_code(code).is_watched

    def watched_code(self, code):
        if id(code) not in self.codes:
            self.codes[id(code)] = WatchedCode(self, code)
        return self.codes[id(code)]

    def begin_again(self):
        """After a time in which nobody saw which functions were left."""
        for path in self.paths:
            path.positions.clear()

    def follow(self, frame, *rest):
        """Gives the function that is to get the lines of a frame. From a line with locals() on,
        Python's trace function is to be the one in `rest`, if any."""
        code = self.watched_code(frame.f_code)
        if frame.f_lineno != code.first_line:  # a generator goes on
            return line_function(self, code, frame.f_lineno, rest)
        if code.definition and code.file.is_target:
            self.enter(frame, code)
        return line_function(self, code, code.definition, rest)

    def enter(self, frame, code):
        self.reach_start(frame, code.definition)
        if code.has_chains and len(self.known_chains) < MOST_CHAINS:
            self.add_chain(frame, code)
        paths = [path for path in self.paths if path.enter(frame, code.definition)]
        if paths and self.report.allows(3, "parameter", code.definition):
            values = named_values(code.parameters, frame)
            self.report.write("parameter = %s(%s)" % (code.name, values))
        for path in paths:
            path.finish(frame)

    def add_chain(self, frame, code):
        calls = [(above.f_code.co_name, above.f_lineno) for above in self.callers(frame)]
        calls = [*reversed(calls), (code.name, code.definition)]
        chain = " -> ".join("%s(%d)" % call for call in calls)
        if chain not in self.known_chains:
            self.known_chains.add(chain)
            self.report.write("call_chain " + chain)

    def callers(self, frame):
        """Those in the target file, the nearest first."""
        while frame.f_back:
            frame = frame.f_back
            if self.program.target_line(frame) > 0:
                yield frame

    def reach_start(self, frame, line):
        if line in self.starts and self.report.allows(1, "start", line):
            lines = [self.starts[line]] + [caller.f_lineno for caller in self.callers(frame)]
            self.report.write("start_trace " + " ".join(map(str, lines)))

    def reach(self, frame, code, before, line):
        if line in self.starts and not code.file.is_definition(line):
            self.reach_start(frame, line)
        for path in self.paths:
            path.reach(frame, code, before, line)

    def add_inside_line(self, code, line):
        if self.report.allows(2000, "inside", code.definition):
            self.report.write("inside_line %d %d %s" % (code.definition, line, code.name))

    def leave(self, frame, code, last, error):
        for path in self.paths:
            caller = self.program.target_line(frame.f_back)
            if path.leave(frame, code, last, error) and caller > 0:
                self.report.write("path 10 %d" % caller)


def no_values(frame):
    return {}


def line_function(targets, code, last, rest):
    """What is to be called at each line of one frame; `last` is the line before."""
    add_line, file, watches = targets.program.add_line, code.file, code.watches
    places = targets.places if code.has_steps else ()
    locals_lines = file.locals_lines if code.is_optimized else ()
    error, read_locals = None, local_values

    def trace_line(frame, event, arg):
        nonlocal last, error, read_locals
        line = frame.f_lineno
        if RENEWS_COPY:
            frame.f_locals  # this makes a new copy, without what the program has deleted since
        if event == "exception":
            if not (code.can_pause and arg[0] is StopIteration):  # with which each `await` ends
                error = error_text(arg[1]) if code.has_steps else "an error"
            return trace_line
        if event == "return" and not error and not code.has_ended(frame):
            return trace_line
        try:
            # A statement of several lines has its values only when all have run.
            if last in watches and not (event == "line" and last < line <= watches[last][0]):
                local = read_locals(frame)
                for watch in watches[last][1]:
                    watch.read(frame, local)
            if event == "return" and code.has_steps:
                targets.leave(frame, code, last, error if arg is None else None)
            elif event == "line":
                if line not in file.lines:
                    add_line(file, line)
                if line in places or last in places:
                    targets.reach(frame, code, last, line)
                if code.is_listed:
                    targets.add_inside_line(code, line)
                if line in locals_lines:
                    code.give_up_values(line)
                    read_locals = no_values
                    if rest:
                        frame.f_trace = rest[0]
                        return None
        except TOO_DEEP:  # better no report than an error in the program
            pass
        last, error = line, None
        return trace_line

    return trace_line
