"""Fails when a file includes something from a folder above its own.

The order of the folders is that of the tables in ARCHITECTURE.md.
"""

import pathlib
import re
import sys

top = pathlib.Path(sys.argv[1])
libraries, in_canvas = (
    re.findall(r"^\| `([a-z/]+)`", table, re.M)
    for table in (top / "ARCHITECTURE.md").read_text().split("\n|---|")[1:3]
)
at = libraries.index("canvas")
folders = libraries[:at] + in_canvas + libraries[at + 1 :]


def folder_of(path):
    return next(str(part) for part in path.parents if str(part) in folders)


wrong = 0
files = [path for path in (top / "src").rglob("*.*") if path.suffix in (".h", ".cpp")]
for path in files:
    name = path.relative_to(top / "src")
    folder = folder_of(name)
    for include in re.findall(r'^#include "(.+)"', path.read_text(), re.M):
        other = folder_of(pathlib.Path(include))
        is_upward = folders.index(other) < folders.index(folder)
        # What joins the parts of the canvas, and what works on the whole of it.
        is_about_canvas = "canvas" in (folder, other) and {folder, other} <= set(in_canvas)
        if is_upward and not (is_about_canvas and path.suffix == ".cpp"):
            print(f"{name} includes {include}")
            wrong += 1
if wrong or not files:
    sys.exit(f"{wrong} of {len(files)} files include something from a higher folder")
