"""Fails when a file includes something from a folder above its own, or when two headers have a class
of the same name: the linker would mix up their destructors.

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
headers = {}
files = [path for path in (top / "src").rglob("*.*") if path.suffix in (".h", ".cpp")]
for path in files:
    name = path.relative_to(top / "src")
    folder = folder_of(name)
    text = path.read_text()
    for each in re.findall(r"^(?:class|struct) (\w+)[^;]*?{", text, re.M) if path.suffix == ".h" else ():
        if other := headers.get(each):
            print(f"{name} and {other} have a class {each}")
            wrong += 1
        headers[each] = name
    for include in re.findall(r'^#include "(.+)"', text, re.M):
        other = folder_of(pathlib.Path(include))
        is_upward = folders.index(other) < folders.index(folder)
        # What joins the parts of the canvas, and what works on the whole of it.
        is_about_canvas = "canvas" in (folder, other) and {folder, other} <= set(in_canvas)
        if is_upward and not (is_about_canvas and path.suffix == ".cpp"):
            print(f"{name} includes {include}")
            wrong += 1
if wrong or not files:
    sys.exit(f"{wrong} faults in {len(files)} files")
