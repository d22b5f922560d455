"""Fails unless a test of Python's own library tells the same under the launcher as without it.

traced_library_test.py LAUNCHER MODULE
"""
import difflib
import json
import pathlib
import re
import subprocess
import sys
import tempfile

PROGRAM = """
import unittest
with open("results", "w") as results:
    runner = unittest.TextTestRunner(results, verbosity=2)
    unittest.main({module!r}, testRunner=runner, exit=False)
"""


def results(command, folder):
    nothing = subprocess.DEVNULL
    subprocess.run([sys.executable, *command], cwd=folder, stdin=nothing, stdout=nothing)
    file = folder / "results"
    text = file.read_text()
    file.unlink()
    return re.sub(r"^(Ran \d+ tests?) in .*", r"\1", text, flags=re.MULTILINE).splitlines()


def main(launcher, module):
    with tempfile.TemporaryDirectory() as name:
        folder = pathlib.Path(name)
        program, settings, report = folder / "main.py", folder / "settings", folder / "report"
        program.write_text(PROGRAM.format(module=module))
        report.touch()
        library = str(pathlib.Path(subprocess.__file__).parent)
        settings.write_text(json.dumps({
            "run": str(program), "root": library, "target": str(program), "report": str(report)}))
        untraced = results([program], folder)
        traced = results(["-I", "-S", launcher, settings], folder)
        size = report.stat().st_size
    differences = [*difflib.unified_diff(untraced, traced, "untraced", "traced", n=0, lineterm="")]
    print(*differences, *untraced[-3:], f"{size} bytes of reports", sep="\n")
    return bool(differences) or "OK" not in untraced[-1] or size < 100_000


sys.exit(main(*sys.argv[1:]))
