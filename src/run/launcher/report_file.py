"""The file in which the window reads what the program does."""
from fcntl import F_DUPFD_CLOEXEC, fcntl
# By name, because a program may replace the functions of `os` while it tests itself.
from os import O_APPEND, O_WRONLY, close, fstat, open as open_file, write
from os.path import samestat

MOST_BYTES = 32_000_000


class ReportFile:
    """Each report is written at once, so that threads, forks and a killed program lose none."""

    def __init__(self, path):
        self.path = path
        self.size = 0
        self.times = {}
        self.open()

    def open(self):
        low = open_file(self.path, O_WRONLY | O_APPEND)
        self.descriptor = fcntl(low, F_DUPFD_CLOEXEC, 200)  # programs count on the low numbers
        close(low)
        self.identity = fstat(self.descriptor)

    def is_open(self):
        """False when the program has closed all files, and perhaps opened one of its own since."""
        try:
            return samestat(fstat(self.descriptor), self.identity)
        except OSError:
            return False

    def write(self, text):
        line = text.replace("\r", "\\r").replace("\n", "\\n") + "\n"
        report = line.encode("utf-8", "backslashreplace")
        self.size += len(report)
        if self.size > MOST_BYTES:
            return
        try:
            if not self.is_open():
                self.open()
            write(self.descriptor, report)
        except OSError:
            pass

    def allows(self, most, *kind):
        """Counts the reports of a kind, of which only the first are of use."""
        self.times[kind] = self.times.get(kind, 0) + 1
        return self.times[kind] <= most
