"""Fails when a file includes something from a folder above its own, or when two headers have a class
of the same name: the linker would mix up their destructors.

The order of the folders is that of the tables in ARCHITECTURE.md.
"""

import pathlib
import re
import sys

top = pathlib.Path(sys.argv[1])
divided = (top / "ARCHITECTURE.md").read_text().split("\n### ")[0]
tables = [re.findall(r"^\| `([a-z/]+)`", table, re.M) for table in divided.split("\n|---|")[1:]]
# The first has the libraries, each of the next the folders of one of them.
rooms = {table[0].split("/")[0]: table for table in tables[1:]}
folders = [folder for library in tables[0] for folder in rooms.get(library, [library])]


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
        is_about_canvas = "canvas" in (folder, other) and {folder, other} <= set(rooms["canvas"])
        if is_upward and not (is_about_canvas and path.suffix == ".cpp"):
            print(f"{name} includes {include}")
            wrong += 1
if wrong or not files:
    sys.exit(f"{wrong} faults in {len(files)} files")
