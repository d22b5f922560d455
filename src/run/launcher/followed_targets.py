"""Follows the functions that hold something the user or the debug agent wants to see."""
from followed_paths import FollowedPath
from traced_program import TOO_DEEP
from watched_code import WatchedCode
from watched_values import CODE_TYPES, error_text, named_values, names_in, read_value, value_text

MOST_CHAINS = 500


class FollowedTargets:
    def __init__(self, program, plan):
        self.program = program
        self.report = program.report
        self.paths = [FollowedPath(self.report, k, plan) for k in range(len(plan["paths"]))]
        self.starts = plan["starts"]
        self.steps = self.starts.union(*plan["paths"])
        self.places = set(self.steps)  # where a path can go on or turn off
        for (first, last), *_ in plan["branches"]:
            self.places.update(range(first, last + 1))
        self.inside = plan["inside"]
        self.chains = plan["chains"]
        self.watches = plan["watches"]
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

    def follow(self, frame):
        """Gives the function that is to get the lines of a frame."""
        code = self.watched_code(frame.f_code)
        if frame.f_lineno != code.first_line:  # a generator goes on
            return line_function(self, code, frame.f_lineno)
        if code.definition and code.file.is_target:
            self.enter(frame, code)
        return line_function(self, code, code.definition)

    def enter(self, frame, code):
        self.reach_start(frame, code.definition)
        if code.has_chains and len(self.known_chains) < MOST_CHAINS:
            self.add_chain(frame, code)
        paths = [path for path in self.paths if path.enter(frame, code.definition)]
        if paths and self.report.allows(3, "parameter", code.definition):
            values = named_values(code.parameters, frame)
            self.report.write("parameter = %s(%s)" % (code.name, values))
        for path in paths:
            path.finish(frame, code.definition)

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
            lines = [line] + [caller.f_lineno for caller in self.callers(frame)]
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

    def read_values(self, frame, line, watches):
        watches = [watch for watch in watches if self.report.allows(200, line, *watch[:2])]
        names = watches and names_in(frame)
        for kind, text, reading in watches:
            try:
                value = read_value(reading, names)
            except Exception as error:
                # A name may have no value yet.
                if kind == "eval expresstion" and self.report.allows(1, "error", line, text):
                    reason = type(error).__name__, error
                    self.report.write("eval err: lineno %d %s error:%s: %s" % (line, text, *reason))
                continue
            is_stop = isinstance(reading, str)
            if not is_stop or not isinstance(value, CODE_TYPES):
                values = kind, line, text, value_text(value)
                self.report.write("%s: lineno %d %s value:%s" % values)


def line_function(targets, code, last):
    """What Python calls at each line of one frame; `last` is the line before."""
    add_line, file, watches = targets.program.add_line, code.file, code.watches
    places = targets.places if code.has_steps else ()
    error = None

    def trace_line(frame, event, arg):
        nonlocal last, error
        line = frame.f_lineno
        if event == "exception":
            if not (code.can_pause and arg[0] is StopIteration):  # with which each `await` ends
                error = error_text(arg[1]) if code.has_steps else "an error"
            return trace_line
        if event == "return" and not error and not code.has_ended(frame):
            return trace_line
        try:
            # A statement of several lines has its values only when all have run.
            if last in watches and not (event == "line" and last < line <= watches[last][0]):
                targets.read_values(frame, last, watches[last][1])
            if event == "return" and code.has_steps:
                targets.leave(frame, code, last, error if arg is None else None)
            elif event == "line":
                if line not in file.lines:
                    add_line(file, line)
                if line in places or last in places:
                    targets.reach(frame, code, last, line)
                if code.is_listed:
                    targets.add_inside_line(code, line)
        except TOO_DEEP:  # better no report than an error in the program
            pass
        last, error = line, None
        return trace_line

    return trace_line
