"""Runs in pylint before it looks at a file: pylint shall find the modules of the file's project, and
import none of them.

`folders` are where the user's programs find modules, `suffixes` how names of compiled ones end.
"""

import os
import sys
from importlib.machinery import PathFinder

own_folders = [folder for folder in sys.path if folder]
own_places = tuple(os.path.join(folder, "") for folder in own_folders)


class Refusal:
    """In place of the loader of a module that does not belong to pylint's own Python."""

    def create_module(self, spec):
        raise ImportError(f"{spec.origin} is not to run", name=spec.name)

    exec_module = create_module


class OwnModules(PathFinder):
    """Prefers pylint's own modules, for pylint puts the folder of the file in front of sys.path."""

    @classmethod
    def find_spec(cls, name, path=None, target=None):
        spec = PathFinder.find_spec(name, own_folders) if path is None else None
        if not spec or not spec.loader:  # a folder can go on elsewhere
            spec = PathFinder.find_spec(name, path)
        if spec and spec.loader and not str(spec.origin).startswith(own_places):
            spec.loader = Refusal()
        return spec


sys.meta_path[sys.meta_path.index(PathFinder)] = OwnModules
sys.path += folders

try:
    from astroid import modutils
    from astroid.nodes import Module

    find_module_names = modutils.modpath_from_file
    find_absolute_name = Module.relative_to_absolute_name

    # Folders without an __init__.py are packages, too, from which a file can import with dots.
    def find_package_names(path, *folders_of_pylint):
        names = find_module_names(path, *folders_of_pylint)
        if len(names) == 1:
            for folder in folders:
                longer = os.path.splitext(os.path.relpath(path, folder))[0].split(os.sep)
                if all(map(str.isidentifier, longer)):
                    return longer
        return names

    def find_package_name(module, name, level):
        if name or not level or module.package or module.name.count(".") < level:
            return find_absolute_name(module, name, level)
        return module.name.rsplit(".", level)[0]  # for `from . import name`

    modutils.modpath_from_file = find_package_names
    Module.relative_to_absolute_name = find_package_name

    # Compiled modules of another Python are found, too, and have whatever name is asked for.
    from astroid.interpreter._import.spec import ImportlibFinder, ModuleType
    from astroid.manager import AstroidManager
    from astroid.nodes import Unknown

    build_empty_module = AstroidManager._build_stub_module

    def build_compiled_module(manager, name):
        module = build_empty_module(manager, name)
        module.getattr = lambda *names, **options: [Unknown()]
        return module

    AstroidManager._build_stub_module = build_compiled_module
    ImportlibFinder._SUFFIXES += [(suffix, ModuleType.C_EXTENSION) for suffix in suffixes]
except (ImportError, AttributeError):
    pass  # an unknown pylint, which then says more of them than is true
