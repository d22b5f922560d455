/*
 * Derives the names under which state and backups of a Python file are stored. A path is made
 * whole, gets its new suffix and has its slashes turned into underscores; a name that would be too
 * long, or ambiguous for a backup, is shortened to its end behind a hash.
 */
#include "base/state_file_names.h"

#include <QCryptographicHash>

#include "base/paths.h"

namespace {

QString path_as_name(const QString& path, const QString& suffix) {
  return replace_py_with_json_or_pkl(path, suffix).replace('/', '_');
}

// The end of the name behind a number that only this path has.
QString numbered_name(const QString& name, const QString& path) {
  // Hashes the path and not the name, because different paths can give the same name.
  const QByteArray number =
      QCryptographicHash::hash(path.toUtf8(), QCryptographicHash::Sha256).toHex().first(16);
  // The limit counts UTF-8 bytes, so the cut is made in bytes. Keeping the end preserves the
  // suffix.
  QString end = QString::fromUtf8(name.toUtf8().right(longest_file_name - number.size()));
  return number + end.remove(QChar::ReplacementCharacter);  // its first character may be cut
}

}  // namespace

QString replace_py_with_json_or_pkl(const QString& py_file_path, const QString& suffix) {
  return py_file_path.left(py_file_path.lastIndexOf(".py")) + suffix;  // -1 takes all of it
}

QString state_file_name(const QString& py_file_path, const QString& suffix) {
  const QString path = whole_path(py_file_path);
  const QString name = path_as_name(path, suffix);
  return name.toUtf8().size() <= longest_file_name ? name : numbered_name(name, path);
}

QString json_file_path(const QString& up_res_path, const QString& py_file_path) {
  return up_res_path + "/Plenwick_json/" + state_file_name(py_file_path, ".json");
}

QString backup_file_path(const QString& up_res_path, const QString& py_file_path) {
  const QString path = whole_path(py_file_path);
  const QString name = path_as_name(path, ".py");
  // "/a/b.py" survives the way to "_a_b.py" and back; "/a_b/c.py" comes back as "/a/b/c.py" and
  // gets a number.
  const bool is_own = QString(name).replace('_', '/') == path;  // no other path gives this name
  return up_res_path + "/Plenwick_backup/" +
         (is_own && name.toUtf8().size() <= longest_file_name ? name : numbered_name(name, path));
}
