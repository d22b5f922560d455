#include "shell/canvases/canvas_state_files.h"

#include <QDirIterator>
#include <QFileInfo>
#include <filesystem>

#include "base/error_log.h"
#include "base/files.h"
#include "base/paths.h"
#include "base/state_file_names.h"
#include "canvas/document/structure_lines.h"

namespace {

void create(const QString& path, const QByteArray& content) {
  QDir().mkpath(QFileInfo(path).path());
  if (const Result<> written = write_file(path, content); !written)
    log_error(written.error().english);
}

// A file of that name that an earlier program file left there goes.
void replace_file(const QString& file, const QString& new_name) {
  std::error_code missing;  // which is as well
  std::filesystem::rename(QFile::encodeName(file).toStdString(),
                          QFile::encodeName(new_name).toStdString(), missing);
}

void move_state(const QString& up_res_path, const QString& old_file, const QString& new_file) {
  replace_file(backup_file_path(up_res_path, old_file), backup_file_path(up_res_path, new_file));
  const CanvasStateFiles old_state = get_json_pkl_paths_from_py(up_res_path, old_file);
  const CanvasStateFiles new_state = get_json_pkl_paths_from_py(up_res_path, new_file);
  QStringList lines = structure_list_readin(old_state.json, old_file);
  if (lines.isEmpty()) return;  // nothing to tell, or another file's
  lines[0] = new_file;
  QFile::remove(old_state.json);  // the new one can have the same name
  create(new_state.json, lines.join('\n').toUtf8());
  replace_file(old_state.pkl, new_state.pkl);
}

}  // namespace

CanvasStateFiles get_json_pkl_paths_from_py(const QString& up_res_path,
                                            const QString& py_file_path) {
  return {json_file_path(up_res_path, py_file_path),
          up_res_path + "/Plenwick_pkl/" + state_file_name(py_file_path, ".pkl")};
}

QStringList check_json_file_existed(const QString& up_res_path, const QString& py_file_path) {
  const CanvasStateFiles files = get_json_pkl_paths_from_py(up_res_path, py_file_path);
  if (QFileInfo::exists(files.json)) return structure_list_readin(files.json, py_file_path);
  create(files.json, {});
  constexpr char empty_mapping[] = "\x80\x04}\x94.";  // as Python's pickle writes it
  create(files.pkl, empty_mapping);
  return {};
}

void move_state_files(const QString& up_res_path, const QString& old_path,
                      const QString& new_path) {
  if (!QFileInfo(new_path).isDir()) return move_state(up_res_path, old_path, new_path);
  QDirIterator file(new_path, {"*.py"}, QDir::Files, QDirIterator::Subdirectories);
  while (file.hasNext()) {
    const QString new_file = file.next();
    move_state(up_res_path, old_path + new_file.mid(new_path.size()), new_file);
  }
}

QString get_pkl_path_from_json(const QString& json_file_path) {
  const QFileInfo file(json_file_path);
  return QDir::cleanPath(file.path() + "/../pkl/" + split_extension(file.fileName()).first +
                         ".pkl");
}

QString get_py_path_from_json(const QString& folder_path, const QString& json_file_path) {
  const QString name = QDir(folder_path + "/json").relativeFilePath(json_file_path);
  return folder_path + '/' + split_extension(name).first + ".py";
}
