"""What is to be seen in a function, a class or a module."""
from opcode import opmap
from types import CodeType

from traced_program import has_own_class, is_function

if not hasattr(CodeType, "co_lines"):  # before Python 3.10
    from dis import findlinestarts

CAN_PAUSE = 0x20 | 0x80 | 0x200  # in co_flags: generators and coroutines
RETURNS = {opmap["RETURN_VALUE"], opmap.get("RETURN_CONST")}


class WatchedCode:
    def __init__(self, targets, code):
        self.code = code  # keeps its id() from being given away
        self.file = targets.program.file_of(code)
        self.name = code.co_name
        self.first_line = code.co_firstlineno
        self.definition = self.file.definition_line(code) if is_function(code) else 0
        has_rest = bool(code.co_flags & 4) + bool(code.co_flags & 8)  # *values, **options
        self.parameters = code.co_varnames[: code.co_argcount + code.co_kwonlyargcount + has_rest]
        self.lines = lines_of(code)
        self.is_optimized = bool(code.co_flags & 1)  # a function, with variables of its own
        self.can_pause = bool(code.co_flags & CAN_PAUSE)
        watches = targets.watches.get(self.file.path, {})
        self.watches = {line: watches[line] for line in watches if self.holds(line)}
        is_target = self.file.is_target
        names = {self.definition, self.name} if is_target and self.definition else set()
        self.is_listed = not names.isdisjoint(targets.inside)
        self.has_chains = not names.isdisjoint(targets.chains)
        self.has_steps = is_target and any(map(self.holds, targets.steps))
        # Lambdas and comprehensions stand inside lines of others.
        has_own_lines = self.definition or not self.is_optimized
        is_wanted = self.watches or self.is_listed or self.has_chains or self.has_steps
        self.is_watched = bool(has_own_lines and is_wanted and not has_own_class(code))

    def holds(self, line):
        """A line with `def` means the function, not the place where it is made."""
        return line == self.definition if self.file.is_definition(line) else line in self.lines

    def give_up_values(self, first_line):
        code = self.code
        names = code.co_varnames + code.co_cellvars + code.co_freevars
        for line, (_, watches) in self.watches.items():
            for watch in watches if line >= first_line else ():
                watch.give_up(names)

    def has_ended(self, frame):
        """When Python tells that a frame is left: a `yield` or `await` is no end."""
        return not self.can_pause or self.code.co_code[frame.f_lasti] in RETURNS


def lines_of(code):
    if hasattr(code, "co_lines"):
        return {line for _, _, line in code.co_lines()}
    return {line for _, line in findlinestarts(code)}
