"""Follows what a run is to watch on Python 3.12 and later. Everything else runs at full speed."""
import dis

from monitored_lines import DISABLE, EVENTS, MonitoredPlaces

NOBODY = None, None
JUMPS = {*dis.hasjrel, *dis.hasjabs}


class MonitoredTargets(MonitoredPlaces):
    def __init__(self, program):
        super().__init__(program)
        self.targets = program.targets
        self.lines = {}  # by id() of the code
        self.followed = {}  # by id() of the frame: its code, and the function that gets its lines

    def callbacks(self):
        return {
            **super().callbacks(),
            EVENTS.JUMP: self.loop_goes_on,
            EVENTS.PY_RETURN: self.function_returns,
            EVENTS.PY_UNWIND: self.function_fails,
        }

    def is_watched(self, code):
        return self.program.file_of(code) and self.targets.are_in(code)

    def lines_of(self, code):
        if id(code) not in self.lines:  # what is watched is kept, and its number with it
            self.lines[id(code)] = FollowedLines(self.targets.watched_code(code))
        return self.lines[id(code)]

    def function_begins(self, frame, code, offset):
        result = super().function_begins(frame, code, offset)
        if not self.is_watched(code):
            return result
        self.followed[id(frame)] = code, self.targets.follow(frame)

    def line_begins(self, frame, code, line):
        known_code, follow = self.followed.get(id(frame), NOBODY)
        if known_code is code:  # else of a generator that never ended
            follow(frame, "line", None)
            return None if line in self.lines_of(code).lines else DISABLE
        if not self.is_watched(code):
            return super().line_begins(frame, code, line)

    def loop_goes_on(self, frame, code, offset, next_offset):
        """On the same line, which begins for Python only once."""
        if not self.is_watched(code) or not self.lines_of(code).is_loop(offset, next_offset):
            return DISABLE
        self.line_begins(frame, code, frame.f_lineno)

    def function_returns(self, frame, code, offset, value):
        if not self.is_watched(code):
            return DISABLE
        self.function_ends(frame, code, value)

    def function_fails(self, frame, code, offset, error):
        self.function_ends(frame, code, None, error)

    def function_ends(self, frame, code, value, error=None):
        known_code, follow = self.followed.pop(id(frame), NOBODY)
        if known_code is code:
            if error:
                follow(frame, "exception", (type(error), error, None))
            follow(frame, "return", value)


class FollowedLines:
    """Of a watched function: those that have to be seen each time."""

    def __init__(self, watched):
        self.steps = list(dis.get_instructions(watched.code))
        self.line_at = {
            place: line
            for begin, end, line in watched.code.co_lines()
            for place in range(begin, end)
        }
        if watched.has_steps or watched.is_listed:
            self.lines = watched.lines
        else:
            self.lines = {*watched.watches, *watched.file.locals_lines}
            self.lines |= self.next_lines()

    def is_loop(self, offset, next_offset):
        line = self.line_at[offset]
        return next_offset < offset and self.line_at[next_offset] == line and line in self.lines

    def next_lines(self):
        """Where the program can go on after one of the lines, also when that has failed."""
        places = set()
        for step, next_step in zip(self.steps, self.steps[1:]):
            if self.line_at[step.offset] in self.lines:
                places.add(next_step.offset)
                if step.opcode in JUMPS:
                    places.add(step.argval)
            if step.opname == "PUSH_EXC_INFO":
                places.add(step.offset)
        return set(map(self.line_from, places))

    def line_from(self, place):
        while self.line_at.get(place, 0) is None:  # what Python adds by itself stands on no line
            place += 1
        return self.line_at.get(place, 0)
