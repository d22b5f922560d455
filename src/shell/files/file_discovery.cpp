#include "shell/files/file_discovery.h"

#include <QDir>
#include <algorithm>
#include <functional>

#include "analysis/python/variable_usage.h"
#include "base/files.h"
#include "base/list_tools.h"
#include "base/paths.h"
#include "voice/words/word_counts.h"

namespace {

struct Wanted {
  QStringList endings = {".py"};
  bool hidden_copies = true;  // "._a.py"
  std::function<bool(const QString& name)> enters = [](const QString&) { return true; };
};

bool is_library(const QString& name) { return name == "lib" || name == "bin"; }

QStringList source_endings(bool only_py_file) {
  return only_py_file ? QStringList{".py"} : QStringList{".py", ".txt", ".doc", ".docx"};
}

bool is_wanted(const QString& name, const Wanted& wanted) {
  return (wanted.hidden_copies || !name.startsWith("._")) &&
         std::ranges::any_of(wanted.endings,
                             [&name](const QString& ending) { return name.endsWith(ending); });
}

QStringList find_files(const QString& folder, const Wanted& wanted) {
  if (folder.isEmpty()) return {};  // QDir would take the current one
  QStringList files;
  QStringList files_below;
  const QDir::Filters all = QDir::Files | QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot;
  for (const QFileInfo& entry : QDir(folder).entryInfoList(all, QDir::NoSort)) {
    if (!entry.isDir()) {
      if (is_wanted(entry.fileName(), wanted)) files += entry.filePath();
    } else if (!entry.isSymLink() && wanted.enters(entry.fileName())) {
      files_below += find_files(entry.filePath(), wanted);
    }
  }
  return files + files_below;
}

Wanted wanted_py_files(bool only_py_file) {
  return {source_endings(only_py_file), false,
          [](const QString& name) { return !is_library(name.toLower()); }};
}

}  // namespace

QStringList get_py_files(const QString& directory_path, bool only_py_file) {
  return find_files(directory_path, wanted_py_files(only_py_file));
}

bool is_py_file_of_folder(const QString& directory_path, const QString& file_path) {
  if (!is_path_inside_folder(directory_path, file_path)) return false;
  const Wanted wanted = wanted_py_files(false);
  QStringList names = file_path.mid(directory_path.size()).split('/', Qt::SkipEmptyParts);
  return !names.isEmpty() && is_wanted(names.takeLast(), wanted) &&
         std::ranges::all_of(names, wanted.enters);
}

Result<QStringList> get_py_files_one_level(const QString& directory_path, bool only_py_file) {
  if (!QFileInfo(directory_path).isDir() || !QDir(directory_path).isReadable())
    return Error{
        ui_text("Could not read the folder %1.", "无法读取文件夹 %1。").arg(directory_path)};
  const QStringList endings = source_endings(only_py_file);
  QStringList files =
      find_files(directory_path, {endings, false, [](const QString&) { return false; }});
  files.removeIf([&endings](const QString& file) {  // ".py" is a name without an ending here
    return endings.contains(QFileInfo(file).fileName());
  });
  return files;
}

QStringList get_py_files0(const QString& directory_path) {
  return find_files(directory_path,
                    {.enters = [](const QString& name) { return !is_library(name); }});
}

WordsOfFiles count_words_in_py_files(const QString& folder_path) {
  WordsOfFiles words;
  for (const QString& file : get_py_files(folder_path)) {
    const Result<QString> text = read_text(file);
    if (!text) words.unreadable_files += file;
    const WordCounter counter(text.value_or({}));
    for (const auto& [word, count] : counter.counts().asKeyValueRange())
      words.counts[word] += count;
  }
  return words;
}

Result<SyntaxTrees> creat_ast_for_all_py_file(const QString& folder_path) {
  if (folder_path.isEmpty()) return Error{ui_text("No folder is open.", "没有打开文件夹。")};
  SyntaxTrees trees;
  for (const QString& file : find_files(folder_path, {})) {
    const Result<QString> text = read_text(file);
    if (!text) return Error{text.error()};
    const Result<ParsedSource> source = parse_python(*text);
    if (!source) return Error{source.error()};
    if (!source->module)
      return Error{
          ui_text("%1, line %2: %3", "%1 第 %2 行：%3")
              .arg(file, QString::number(source->error.lineno.value_or(1)), source->error.message)};
    const QString name = QFileInfo(file).fileName();
    const auto known = std::ranges::find(trees, name, &SyntaxTrees::value_type::first);
    if (known == trees.end())
      trees.emplace_back(name, *source->module);
    else
      known->second = *source->module;
  }
  return trees;
}

Result<QList<int>> get_tra_linenos_in_folder(const QString& folder_path,
                                             const QStringList& traced_names) {
  QList<int> linenos;
  if (traced_names.isEmpty()) return linenos;
  for (const QString& file : get_py_files(folder_path, true)) {
    const Result<QList<int>> changes = find_variable_changes(read_code_lines(file), traced_names);
    if (!changes) return Error{changes.error()};
    linenos += *changes;
  }
  return unique_in_order(linenos);
}
