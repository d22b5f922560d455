"""Tells which values the watched names have had: the first ones at once, the last ones later."""
import atexit
from collections import deque
from os import getpid
from time import monotonic

from traced_program import ends_program
from value_texts import CODE_TYPES, NUMBERS, name_of, value_text
from watched_values import error_text, read_value

FIRST = 200
LAST = 20
LONGEST_PAUSE = 1  # seconds; so a program that is killed has told the last ones, too
PATIENCE = 5  # seconds for texts of which hardly any is told


class ToldValues:
    """Those of one name or expression after one line."""

    def __init__(self, last_values, line, kind, name, reading):
        self.last_values = last_values
        self.line = line
        self.kind = kind
        self.name = name
        self.reading = reading
        self.count = 0
        self.last = deque(maxlen=LAST)
        self.has_failed = False

    def read(self, frame, local):
        try:
            value = read_value(self.reading, frame, local)
        except Exception as error:
            if ends_program(error):
                raise
            if self.kind == "eval expresstion":  # of plain names, some have no value yet
                self.tell_failure(error_text(error))
            return
        if isinstance(self.reading, str) and issubclass(type(value), CODE_TYPES):
            return
        self.count += 1
        if self.count <= FIRST:
            self.tell(value_text(value))
        else:
            self.last.append(self.last_values.text_of(value))
            self.last_values.tell_in_time(self)

    def tell(self, text):
        report = self.kind, self.line, self.name, text
        self.last_values.report.write("%s: lineno %d %s value:%s" % report)

    def tell_last(self):
        """Again and again: each time they take the place of those told before."""
        left_out = self.count - FIRST - len(self.last)
        self.last_values.report.write("left_out %d lineno %d %s" % (left_out, self.line, self.name))
        for text in list(self.last):
            self.tell(text)

    def tell_failure(self, reason):
        if not self.has_failed:
            self.has_failed = True
            report = self.line, self.name, reason
            self.last_values.report.write("eval err: lineno %d %s error:%s" % report)

    def give_up(self, names):
        is_lost = isinstance(self.reading, str) and self.reading.partition(".")[0] in names
        if is_lost and not self.has_failed:
            self.has_failed = True
            self.tell("<not read, since the function uses locals()>")


class LastValues:
    def __init__(self, report):
        self.report = report
        self.watches = set()
        self.process = getpid()
        self.next_telling = 0
        self.pause = 0.01
        self.seconds = 0  # for texts

    def text_of(self, value):
        """Gives a number as it is: its text can wait."""
        if id(type(value)) in NUMBERS:
            return value
        if self.seconds > PATIENCE:
            return "<%s>" % name_of(type(value))
        begin = monotonic()
        text = value_text(value)
        self.seconds += monotonic() - begin
        return text

    def tell_in_time(self, watch):
        if not self.watches:
            atexit.register(self.tell)
        is_new = watch not in self.watches
        self.watches.add(watch)
        if is_new or monotonic() > self.next_telling:
            self.tell()

    def tell(self):
        if getpid() == self.process:  # a forked child would tell those of its parent
            for watch in list(self.watches):
                watch.tell_last()
            self.next_telling = monotonic() + self.pause
            self.pause = min(2 * self.pause, LONGEST_PAUSE)
