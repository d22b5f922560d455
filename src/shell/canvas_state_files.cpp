#include "shell/canvas_state_files.h"

#include <QDir>
#include <QFileInfo>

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

QString get_pkl_path_from_json(const QString& json_file_path) {
  const QFileInfo file(json_file_path);
  return QDir::cleanPath(file.path() + "/../pkl/" + split_extension(file.fileName()).first +
                         ".pkl");
}

QString get_py_path_from_json(const QString& folder_path, const QString& json_file_path) {
  const QString name = QDir(folder_path + "/json").relativeFilePath(json_file_path);
  return folder_path + '/' + split_extension(name).first + ".py";
}
