/*
 * Works on the text of paths. Whether one lies inside another is decided on their whole forms,
 * where relative paths start from the current folder, and a move relies on that test before it
 * exchanges the front.
 */
#include "base/paths.h"

#include <QDir>

QString whole_path(const QString& path) {
  return QDir::cleanPath(QDir::current().absoluteFilePath(path));
}

QString usual_scraper_folder() { return QDir::homePath() + "/Desktop/zodi_ruzivov"; }

bool is_path_inside_folder(const QString& self_folder_path, const QString& path2) {
  const auto with_slash = [](const QString& path) {  // so that /a/bc is not inside /a/b
    QString full = whole_path(path);
    if (!full.endsWith('/')) full += '/';
    while (full.startsWith("/../")) full.remove(0, 3);  // nothing is above the root
    return full;
  };
  return with_slash(path2).startsWith(with_slash(self_folder_path));
}

QString path_after_move(const QString& path, const QString& old_path, const QString& new_path) {
  const bool moves =
      !path.isEmpty() && !new_path.isEmpty() && is_path_inside_folder(old_path, path);
  // With /a/b moved to /x, /a/b/c.txt becomes /x/c.txt.
  return moves ? new_path + path.mid(old_path.size()) : path;
}

std::pair<QString, QString> split_extension(const QString& path) {
  qsizetype start = path.lastIndexOf('/') + 1;
  while (start < path.size() && path[start] == '.') ++start;
  // "a.tar.gz" gives "a.tar" and ".gz". A last dot in a folder's name lies before `start` and does
  // not count.
  const qsizetype dot = path.lastIndexOf('.');
  return dot > start ? std::pair(path.first(dot), path.sliced(dot)) : std::pair(path, QString());
}
