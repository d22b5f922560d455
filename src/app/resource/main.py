"""Starts the program; the launcher on the desktop runs this file."""
import os
import sys

PROGRAM = "@program@"

os.execv(PROGRAM, [PROGRAM, *sys.argv[1:]])
