"""Fails unless ./run gets from any state of a machine to the window, or says why it can't.

run_test.py PROJECT_FOLDER
"""
import os
import pathlib
import shutil
import subprocess
import sys
import tempfile

# In place of the system's own. $APT tells what apt-get does.
COMMANDS = {
    "dpkg": "echo dpkg >> calls",
    "sudo": 'exec "$@"',
    "apt-get": """
        echo apt-get >> calls
        [ $1 = install ] || exit 0
        [ $APT != fails ] || { echo E: offline; exit 100; }
        for package; do
          case $package in
            install | -* | *=*) ;;
            *)
              cat >> status <<END
Package: $package
Status: install ok installed
Version: 1
Architecture: all
Maintainer: nobody
Description: none

END
              [ $APT != interrupted ] || { kill -INT $PPID; exit 0; } ;;
          esac
        done""",
    "cmake": """
        echo cmake >> calls
        mkdir -p build/release dist
        echo "CMAKE_HOME_DIRECTORY:INTERNAL=$PWD" > build/release/CMakeCache.txt
        printf '#!/bin/sh\\necho window "$@"\\n' > dist/dromble
        chmod +x dist/dromble""",
}


def main(project):
    with tempfile.TemporaryDirectory() as name:
        top = pathlib.Path(name).resolve()
        commands = top / "commands"
        commands.mkdir()
        for command, script in COMMANDS.items():
            (commands / command).write_text("#!/bin/sh\n" + script)
            (commands / command).chmod(0o700)
        folder = top / "project"
        folder.mkdir()
        shutil.copy(f"{project}/run", folder)
        shutil.copytree(f"{project}/scripts", folder / "scripts")
        failures = 0

        def run(what, expected, called, *, packages, apt="fails", built=True, **more):
            """Compares the last line, and which commands were called, each once."""
            nonlocal failures
            if not built:
                shutil.rmtree(folder / "dist", ignore_errors=True)
            (folder / "status").write_text(packages)
            (folder / "calls").write_text("")
            environment = {"PATH": f"{commands}:{os.environ['PATH']}", "APT": apt, "DISPLAY": ":0",
                           "DPKG_ADMINDIR": str(folder)}
            ended = subprocess.run(
                [folder / "run", *more.get("arguments", [])], cwd=top, text=True,
                env=environment | more.get("environment", {}),
                stdout=subprocess.PIPE, stderr=subprocess.STDOUT)
            last = f"{ended.returncode} {ended.stdout.splitlines()[-1]}"
            calls = " ".join(dict.fromkeys((folder / "calls").read_text().split()))
            if (last, calls) != (expected, called):
                failures += 1
                print(f"{what}: {last!r} after {calls!r}, not {expected!r} after {called!r}")
                print(ended.stdout)
            return (folder / "status").read_text()

        everything = run("a bare machine", "0 window", "dpkg apt-get cmake",
                         packages="", apt="works", built=False)
        held = everything.replace("install ok", "hold ok")
        no_shell = everything.replace("Package: zsh\n", "Package: zsh-common\n")
        no_compiler = everything.replace("Package: g++\nStatus: install ok installed",
                                         "Package: g++\nStatus: deinstall ok config-files")
        stopped = "130 Stopped. The next ./run goes on from here."

        run("all is there and held", "0 window", "cmake", packages=held, built=False)
        run("a folder", f"0 window {top}", "cmake", packages=everything, arguments=[top])
        run("no folder", "1 There is no folder tides", "", packages="", arguments=["tides"])
        run("no display", "1 There is no display for the window. Start ./run in a terminal on your "
            "desktop.", "", packages="", environment={"DISPLAY": ""})
        run("no shell", "0 window", "cmake", packages=no_shell)
        run("no shell, not built", "0 window", "dpkg apt-get cmake", packages=no_shell, built=False)
        run("no compiler", "0 window", "dpkg apt-get", packages=no_compiler)
        run("no compiler, not built", "100 E: offline", "dpkg apt-get",
            packages=no_compiler, built=False)
        run("interrupted", stopped, "dpkg apt-get", packages="", apt="interrupted")

        left_over = folder / "build/release/left_over"
        left_over.touch()
        run("the same place", "0 window", "cmake", packages=everything)
        if not left_over.exists():
            failures += 1
            print("It builds anew in the same place.")
        folder = folder.rename(top / "moved")
        run("another place", "0 window", "cmake", packages=everything)
        if (folder / "build/release/left_over").exists():
            failures += 1
            print("It does not build anew in another place.")
        return failures


sys.exit(main(*sys.argv[1:]))
