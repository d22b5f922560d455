"""Follows the program along a path of lines, from function to function."""
from watched_values import named_values

FARTHEST_CALLER = 20  # with decorators and libraries between


class Position:
    def __init__(self, step):
        self.step = step
        self.went_on = False  # into the function of the next step


class FollowedPath:
    def __init__(self, report, number, plan):
        self.report = report
        self.number = number
        self.steps = plan["paths"][number]
        self.asked_steps = plan["asked_paths"][number]  # with the lines of classes
        self.definitions = plan["definitions"]
        self.last_lines = plan["last_lines"]  # of statements
        self.branches = plan["branches"]
        self.told_moves = set()
        # One for each frame on the path, by id(): a frame that is held keeps its variables alive.
        self.positions = {}
        self.is_finished = not self.steps  # none of them can be seen

    def enter(self, frame, definition):
        """Tells whether the path leads into this function."""
        self.positions.pop(id(frame), None)  # of a generator that was closed without running
        if self.is_finished or definition not in self.steps:
            return False
        caller = self.caller_position(frame)
        if caller and self.steps[caller.step + 1] == definition:
            caller.went_on = True
            self.positions[id(frame)] = Position(caller.step + 1)
        elif self.steps[0] == definition:  # a recursion can begin the path again
            self.positions[id(frame)] = Position(0)
        return id(frame) in self.positions

    def caller_position(self, frame):
        for _ in range(FARTHEST_CALLER):
            frame = frame and frame.f_back
            position = self.positions.get(id(frame))
            if position:
                return position
        return None

    def finish(self, frame):
        position = self.positions.get(id(frame))  # none when another thread was first
        if position and position.step == len(self.steps) - 1:
            self.is_finished = True
            self.positions.clear()
            self.report.write("whole finished %d %d" % (self.asked_steps[-1], self.number))

    def reach(self, frame, code, before, line):
        """In a frame, one line has ended and another begins."""
        if self.is_finished:
            return
        position = self.positions.get(id(frame))
        if not position:
            if self.steps[0] == line and line not in self.definitions:
                self.positions[id(frame)] = Position(0)
                self.finish(frame)
            return
        wanted = self.steps[position.step + 1]
        if wanted in self.definitions:
            if self.has_passed_call(position, before, line):
                self.report_turn(position, code, before, line)
        elif wanted == line:
            position.step += 1
            position.went_on = False
            self.finish(frame)
        else:
            self.find_turn(position, frame, code, before, line)

    def has_passed_call(self, position, before, line):
        """Whether the line that should have called the next function has ended without it."""
        is_at_call = before == self.steps[position.step] and before not in self.definitions
        return is_at_call and not position.went_on and not before <= line <= self.last_lines[before]

    def find_turn(self, position, frame, code, before, line):
        move = position.step, before, line
        if move in self.told_moves:  # a busy loop makes the same ones over and over
            return
        for header, lines, way, outcome, names in self.branches:
            is_decided = is_in(header, before) and not is_in(header, line)
            if is_decided and is_in(lines, self.steps[position.step + 1]) and not is_in(way, line):
                if not self.report_turn(position, code, header[0], line):
                    break
                values = named_values(names, frame)
                self.report.write("condition = " + outcome + (" (%s)" % values if values else ""))
                return
        self.told_moves.add(move)

    def report_turn(self, position, code, header, line):
        turn = header, self.asked_steps[position.step + 1], line
        is_reported = self.report.allows(3, self.number, position.step, turn)
        if is_reported:
            place = self.number, position.step, code.definition
            self.report.write("path -1 %d %d %d %d %d %d" % (place + turn))
        return is_reported

    def leave(self, frame, code, last, error):
        """Tells whether the program has left a function without going on along the path."""
        position = self.positions.pop(id(frame), None)
        if not position or position.went_on:
            return False
        if not self.report.allows(3, self.number, position.step, last, "left"):
            return False
        wanted = self.asked_steps[position.step + 1]
        place = self.number, position.step, code.definition, last, wanted
        self.report.write("path -2 %d %d %d %d %d" % place)
        if error:
            self.report.write("condition = " + error)
        return True


def is_in(lines, line):
    return lines[0] <= line <= lines[1]
