"""Runs a Python file and reports what ran:  python3 trace_launcher.py SETTINGS [arguments].

It only prepares the run. Then this process becomes the program, started as `python3 FILE` would
start it, and Python runs sitecustomize.py before the program: that follows it.
"""
import json
import marshal
import os
import sys

FOLDER = os.path.dirname(os.path.abspath(__file__))


def read_settings(path):
    with open(path, encoding="utf-8") as file:
        settings = json.load(file)
    os.unlink(path)
    # The window knows files by their real paths.
    settings["root"] = os.path.realpath(settings["root"])
    settings["target"] = os.path.realpath(settings.get("target") or settings["run"])
    settings["package"], settings["folder"] = find_package(settings["run"])
    return settings


def find_package(run):
    """The package that `run` is the program of, if any, and the folder where imports begin."""
    folder, name = os.path.split(os.path.realpath(run))
    packages = []
    while name == "__main__.py" and os.path.isfile(os.path.join(folder, "__init__.py")):
        folder, package = os.path.split(folder)
        packages.insert(0, package)
    if any("." in package for package in packages):  # no name that Python could import
        return "", os.path.dirname(os.path.realpath(run))
    return ".".join(packages), folder


def add_targets(settings):
    """What is to be watched beyond lines and calls needs the syntax trees of the files."""
    keys = ("paths", "starts", "inside", "chains", "watches", "locals", "attributes", "stops")
    settings["targets"] = None
    if any(settings.get(key) for key in keys):
        sys.dont_write_bytecode = True
        sys.path.insert(0, FOLDER)
        from target_plan import plan_targets

        settings["targets"] = plan_targets(settings)


def become_program(settings, plan_path):
    os.environ["PROGRAM_TRACE_PLAN"] = plan_path
    others = settings["python_path"]
    os.environ["PYTHONPATH"] = FOLDER + os.pathsep + others if others else FOLDER
    # Relative imports of a package's __main__.py work only this way.
    program = ["-m", settings["package"]] if settings["package"] else [settings["run"]]
    os.execv(sys.executable, [sys.executable, *program, *sys.argv[2:]])


def main():
    plan_path = os.path.abspath(sys.argv[1])
    settings = read_settings(plan_path)
    settings["python_path"] = os.environ.get("PYTHONPATH")
    add_targets(settings)
    with open(plan_path, "wb") as file:
        marshal.dump(settings, file)
    become_program(settings, plan_path)


if __name__ == "__main__":
    main()
