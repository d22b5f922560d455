"""Follows the threads of a program before Python 3.12, with sys.settrace: each line and call costs
time."""
import sys
from _thread import get_ident
from operator import attrgetter
from time import monotonic
from types import SimpleNamespace

from traced_program import COPIES_LOCALS, TOO_DEEP, has_own_class

ROUND = 1_000_000  # events
SHARES_NOTHING = 0x40  # in the flags of code: no variable belongs to other functions, too
LEVELS = (None,) * 20
MOST_ROUNDS = 20
BUSY = 2  # seconds; in a longer round, following costs little beside the rest


def follow(program):
    def begin_thread(frame, event, arg):
        thread = TracedThread(program)
        sys.settrace(thread.trace)
        return thread.trace(frame, event, arg)

    program.busy_rounds = 0
    program.begin_thread = begin_thread
    if "threading" in sys.modules:
        sys.modules["threading"].settrace(begin_thread)
    sys.settrace(begin_thread)


class TracedThread:
    """Lets a busy thread go when ten rounds of events have brought nothing new.

    It comes back when the function that kept the thread busy has ended. Twenty such rounds, two or
    three seconds, are all that a program spends on this.
    """

    def __init__(self, program):
        self.program = program
        self.number = get_ident()
        self.events = iter(range(ROUND))  # the fastest way to count
        self.tells_lines = True
        self.has_news()
        self.trace = call_function(self)
        self.resting_trace = resting_function(program) if program.targets else None
        self.spare_guard = FrameGuard()

    def has_news(self):
        self.rounds = 0
        if self.tells_lines:
            self.begin_round()

    def begin_round(self):
        self.round_began = monotonic()
        self.events.__setstate__(0)

    def end_round(self, frame, function):
        """Gives the function that is to get the next lines of the frame."""
        if not self.tells_lines:
            frame.f_trace = None
            return None
        if monotonic() - self.round_began < BUSY:
            self.rounds += 1
            self.program.busy_rounds += 1
        else:
            self.rounds = 0
        if self.rounds == 10 or self.program.busy_rounds >= MOST_ROUNDS:
            self.let_go()
            return None
        self.begin_round()
        if self.rounds == 9:
            self.guard_frames(frame)
        return frame.f_trace or function

    def let_go(self):
        if self.program.report.allows(1, "trace_off", self.number):
            self.program.report.write("trace_off %d" % self.number)
        self.tells_lines = False
        if not self.program.runs_whole:  # else all calls are told to the end
            sys.settrace(self.resting_trace)

    def come_back(self):
        is_free = sys.gettrace() in (None, self.resting_trace) and get_ident() == self.number
        if is_free and self.program.busy_rounds < MOST_ROUNDS:
            self.tells_lines = True
            self.has_news()
            self.spare_guard = FrameGuard()
            if self.program.targets:
                self.program.targets.begin_again()
            sys.settrace(self.trace)

    def guard_frames(self, frame):
        """One that lasts another round is what keeps the thread busy."""
        while frame:
            if frame.f_trace and type(frame.f_trace) is not FrameGuard:
                frame.f_trace = FrameGuard(self, frame.f_trace)
            frame = frame.f_back

    def guard_above(self, frame):
        """Where there is room again. Calls nothing, because here there is none."""
        for _ in LEVELS:
            frame = frame.f_back or frame
        guard, self.spare_guard = self.spare_guard, None
        if guard:
            guard.thread, guard.function = self, frame.f_trace
            frame.f_trace = guard


class Renewal(SimpleNamespace):
    """Keeps what other threads and signal handlers do to a variable that functions share.

    Python copies the variables of a frame before it calls a trace function, and writes all of them
    back afterwards. Reading `f_locals` copies them anew, and nobody can come between that and the
    writing when it is no step of the trace function: this happens when its variables go, so it has
    to hold one of these.
    """

    __del__ = property(attrgetter("frame.f_locals.__len__"))


def renewing(function, events=iter(())):
    def trace_line(frame, event, arg):
        next(events, next(events, None))  # it takes as long as three
        try:
            renewal = Renewal(frame=frame)
        except TOO_DEEP:
            pass
        function(frame, event, arg)  # and `f_trace` stays as it is

    trace_line.renews = True
    return trace_line


def watching(targets, frame, rest):
    """Renewing takes longer than all the rest, and few functions share variables."""
    function, code = targets.follow(frame, rest), frame.f_code
    if not (code.co_cellvars or code.co_freevars):
        return function
    renewal = Renewal(frame=frame)
    return renewing(function)


class FrameGuard:
    """Held by a frame alone, in place of its line function, it sees the end of the frame."""

    def __init__(self, thread=None, function=None):
        self.thread = thread
        self.function = function

    def __call__(self, frame, event, arg):
        if getattr(self.function, "renews", COPIES_LOCALS):
            renewal = Renewal(frame=frame)
        if self.function:
            self.function(frame, event, arg)

    def __del__(self):
        if self.thread:
            self.thread.come_back()


def call_function(thread):
    """What Python calls when a function begins. Local names are the fastest."""
    program, events, targets = thread.program, thread.events, thread.program.targets
    functions, places, stop_tracing = {}, set(), sys.settrace

    def learn(code):
        file = program.file_of(code)
        functions[code.co_filename] = file and line_function(thread, file)
        return functions[code.co_filename]

    def trace(frame, event, arg):
        code = frame.f_code
        try:
            shares_variables = COPIES_LOCALS and not code.co_flags & SHARES_NOTHING
            if shares_variables:
                renewal = Renewal(frame=frame)
                if has_own_class(code):
                    return None
            try:
                function = functions[code.co_filename]
            except KeyError:
                function = learn(code)
                if code.co_name == "<module>" and frame.f_globals.get("__name__") == "threading":
                    return threads_function(program)
            if not function:
                return None
            caller = frame.f_back or frame
            place = code.co_firstlineno, (caller.f_code.co_firstlineno, caller.f_lasti)
            if place not in places:
                # A generator that goes on was called elsewhere.
                is_call = frame.f_lineno == code.co_firstlineno
                if is_call and program.add_call(code, caller):
                    thread.has_news()
                places.add(place)
            if targets and targets.are_in(code):
                return watching(targets, frame, None if COPIES_LOCALS else function)
        except TOO_DEEP:
            # Soon there is no room for this function, and the program would fail too early.
            thread.guard_above(frame)
            stop_tracing(None)
            return None
        for _ in events:
            return renewing(function, events) if shares_variables else function
        return thread.end_round(frame, function) if thread.tells_lines else None

    return trace


def resting_function(program):
    """What Python calls when only functions that hold something to watch are still followed."""
    targets, others = program.targets, {}

    def trace(frame, event, arg):
        code = frame.f_code
        try:
            if COPIES_LOCALS and not code.co_flags & SHARES_NOTHING:
                renewal = Renewal(frame=frame)
            if id(code) in others:
                return None
            if program.file_of(code) and targets.are_in(code):
                return watching(targets, frame, None)
            others[id(code)] = code  # which keeps the number from being given away
        except TOO_DEEP:
            pass
        return None

    return trace


def threads_function(program):
    """What Python calls while threading.py is imported. Before that there is only one thread."""

    def trace_line(frame, event, arg):
        if event == "return" and "settrace" in frame.f_globals:
            frame.f_globals["settrace"](program.begin_thread)
        return trace_line

    return trace_line


def line_function(thread, file):
    """What Python calls at each line of a file."""
    program, events, lines = thread.program, thread.events, file.lines

    def trace_line(frame, event, arg):
        if frame.f_lineno not in lines and event == "line":
            try:
                if program.add_line(file, frame.f_lineno):
                    thread.has_news()
            except TOO_DEEP:
                pass
            if COPIES_LOCALS and frame.f_lineno in file.locals_lines and frame.f_code.co_flags & 1:
                frame.f_trace = None
                return None
        for _ in events:
            return trace_line
        return thread.end_round(frame, trace_line)

    return trace_line
