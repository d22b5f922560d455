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


def write_plan(settings, path):
    settings["python_path"] = os.environ.get("PYTHONPATH")
    add_targets(settings)
    with open(path, "wb") as file:
        marshal.dump(settings, file)


def tell_problem(error):
    reason = "%s: %s" % (type(error).__name__, error)
    os.write(2, ("Running without tracing / 未追踪运行: %s\n" % reason).encode())


def main():
    plan_path = os.path.abspath(sys.argv[1])
    settings = read_settings(plan_path)
    try:
        write_plan(settings, plan_path)
        others = settings["python_path"]
        os.environ["PYTHONPATH"] = FOLDER + os.pathsep + others if others else FOLDER
        os.environ["PROGRAM_TRACE_PLAN"] = plan_path
    except Exception as error:
        tell_problem(error)
    # Relative imports of a package's __main__.py work only this way.
    program = ["-m", settings["package"]] if settings["package"] else [settings["run"]]
    os.execv(sys.executable, [sys.executable, *program, *sys.argv[2:]])


if __name__ == "__main__":
    main()
