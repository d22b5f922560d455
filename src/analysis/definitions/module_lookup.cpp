#include "analysis/definitions/module_lookup.h"

#include <QDir>
#include <QHash>
#include <QProcess>
#include <mutex>

#include "analysis/python/python_syntax.h"

namespace {

// Isolated, so that no file of the current folder takes part, but with the user's own packages,
// which come before the system's and are unknown to a virtual environment.
constexpr const char* ask_installation = R"(
import importlib.machinery, site, sys
if sys.prefix == sys.base_prefix:
    site.addsitedir(site.getusersitepackages())
folders = sorted(sys.path, key=site.getsitepackages().__contains__)
print(*folders, "", *sys.builtin_module_names, "", *importlib.machinery.EXTENSION_SUFFIXES,
      sep="\n"))";

std::optional<PythonInstallation> read_installation(const QString& interpreter) {
  QProcess python;
  python.start(interpreter, {"-I", "-X", "utf8", "-W", "ignore", "-c", ask_installation});
  python.closeWriteChannel();
  const bool has_ended = python.waitForFinished();
  if (!has_ended || python.exitStatus() != QProcess::NormalExit || python.exitCode() != 0)
    return std::nullopt;
  const QString answer = QString::fromUtf8(python.readAllStandardOutput());
  const auto part = [&answer](int number) {
    return answer.section("\n\n", number, number).split('\n', Qt::SkipEmptyParts);
  };
  return PythonInstallation{part(0), part(1), part(2)};
}

// A module, or a package with the folders that its own modules are in.
struct FoundModule {
  QString file;  // none of a compiled module and of a package without __init__.py
  QStringList folders;
};

std::optional<FoundModule> find_module(const QString& name, const QStringList& folders) {
  FoundModule parts;  // of a package without __init__.py, which can lie in several folders
  for (const QString& folder : folders) {
    const QString path = folder + '/' + name;
    const QString package_file = path + "/__init__.py";
    if (QFileInfo(package_file).isFile()) return FoundModule{package_file, {path}};
    const QString file = path + ".py";
    if (QFileInfo(file).isFile()) return FoundModule{file, {}};  // reading a pipe would not end
    if (!QDir(folder).entryList({name + ".*.so", name + ".so"}, QDir::Files).isEmpty())
      return FoundModule();
    if (QFileInfo(path).isDir()) parts.folders += path;
  }
  return parts.folders.isEmpty() ? std::nullopt : std::optional(parts);
}

// The folder in which Python looks for the packages of a file: that above its own package.
QString import_folder(QDir folder) {
  while (folder.exists("__init__.py") && folder.cdUp()) continue;
  return folder.path();
}

// In these folders alone.
std::optional<QString> find_module_below(const QString& module, const QStringList& folders) {
  FoundModule found{{}, folders};
  for (const QString& name : module.split('.')) {
    const std::optional<FoundModule> inner = find_module(name, found.folders);
    if (!inner) return std::nullopt;
    found = *inner;
  }
  return QDir::cleanPath(found.file);  // `module` is empty in "from . import name"
}

// In these folders, then in those of the interpreter.
std::optional<QString> find_module_file(const QString& module, const QStringList& folders) {
  // Not a package, though its name looks so.
  if (module == "os.path") return find_module_file("posixpath", folders);
  const std::optional<QString> file = find_module_below(module, folders);
  if (file && !file->isEmpty()) return file;
  const PythonInstallation installation = python_installation();
  if (installation.built_in_modules.contains(module)) return QString();
  return find_module_below(module, folders + installation.folders);
}

}  // namespace

PythonInstallation python_installation() {
  static std::mutex mutex;
  static QHash<QString, PythonInstallation> known;
  const QString interpreter = python_interpreter();
  const std::scoped_lock lock(mutex);
  if (const auto found = known.constFind(interpreter); found != known.cend()) return *found;
  const std::optional<PythonInstallation> read = read_installation(interpreter);
  if (read) known.insert(interpreter, *read);
  return read.value_or(PythonInstallation());
}

std::optional<QString> find_imported_file(const QString& module, int level,
                                          const QString& file_path, const QString& folder_path) {
  QDir own_folder = QFileInfo(file_path).absoluteDir();
  if (level > 0) {
    for (; level > 1; --level) own_folder.cdUp();
    return find_module_below(module, {own_folder.path()});
  }
  QStringList folders = {import_folder(own_folder)};
  if (!folder_path.isEmpty()) folders.prepend(folder_path);
  const std::optional<QString> file = find_module_file(module, folders);
  // A file of a package can also be run by itself.
  return file ? file : find_module_below(module, {own_folder.path()});
}
