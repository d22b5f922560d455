"""Follows a program on Python 3.12 and later, where each place reports once and is then free."""
import sys
from types import FunctionType, MethodType

TOOL = 4  # one of those that Python leaves to anybody
ENOUGH_STARTS = 500
DISABLE = sys.monitoring.DISABLE
EVENTS = sys.monitoring.events
IS_GENERATOR = 0x20 | 0x80 | 0x200  # also coroutines: a call only makes them


def follow(program):
    monitoring = sys.monitoring
    if program.targets:
        from monitored_targets import MonitoredTargets as Places
    else:
        Places = MonitoredPlaces
    places = Places(program)
    callbacks = places.callbacks()
    monitoring.use_tool_id(TOOL, "project runner")
    for event, callback in callbacks.items():
        monitoring.register_callback(TOOL, event, where_there_is_room(callback))
    monitoring.set_events(TOOL, sum(callbacks) & ~EVENTS.CALL)


def where_there_is_room(callback):
    """Deep in a recursion the program must fail by itself, and the event comes again."""

    def call(*event):
        try:
            return callback(sys._getframe(1), *event)
        except RecursionError:
            return None

    return call


class MonitoredPlaces:
    def __init__(self, program):
        self.program = program
        self.starts = {}  # of a function since it was last called from a new line

    def callbacks(self):
        return {
            EVENTS.LINE: self.line_begins,
            EVENTS.PY_START: self.function_begins,
            EVENTS.CALL: self.function_is_called,
        }

    def line_begins(self, frame, code, line):
        file = self.program.file_of(code)
        if file:
            self.program.add_line(file, line)
        return DISABLE

    def function_begins(self, frame, code, offset):
        """Sees also the calls that Python itself makes, as for a property or the key of a sort."""
        file = self.program.file_of(code)
        if not file or not file.is_target:
            return DISABLE
        if code not in self.starts:
            self.see_calls(code)
        is_new = self.program.add_call(code, frame.f_back)
        self.starts[code] = 0 if is_new else self.starts.get(code, 0) + 1
        return DISABLE if self.starts[code] > ENOUGH_STARTS else None

    def see_calls(self, code):
        """Nowhere else: a profiler of the program would be told of the call that starts it."""
        if "setprofile" not in code.co_names:
            sys.monitoring.set_local_events(TOOL, code, EVENTS.CALL)

    def function_is_called(self, frame, code, offset, function, argument):
        """Sees every call in the source, however often the function has run before."""
        file = self.program.file_of(code)
        called = code_of(function) if file and file.is_target else None
        if called and not called.co_flags & IS_GENERATOR:
            file = self.program.file_of(called)
            if file and file.is_target:
                self.program.add_call(called, frame)
        return DISABLE


def code_of(function):
    """Runs none of the program's code, as reading an attribute might."""
    if issubclass(type(function), type):
        function = type.__getattribute__(function, "__init__")
    if type(function) is MethodType:
        function = function.__func__
    return function.__code__ if type(function) is FunctionType else None
