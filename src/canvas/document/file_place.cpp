/*
 * Locks the places of all files concerned, moves the file or folder, and lets the paths follow
 * before any lock is released. If the move fails, the paths stay. No place may be given twice,
 * since its mutex would be locked twice.
 */
#include "canvas/document/file_place.h"

#include <vector>

#include "base/paths.h"

Result<QString> move_open_files(QList<FilePlacePtr> places, const QString& old_path,
                                const std::function<Result<QString>()>& move) {
  std::sort(places.begin(), places.end());  // or two moves could wait for one another
  std::vector<std::unique_lock<std::mutex>> locks;
  for (const FilePlacePtr& place : places) locks.emplace_back(place->mutex);
  Result<QString> new_path = move();
  if (!new_path) return new_path;
  for (const FilePlacePtr& place : places) {
    QString& path = place->path;
    if (path.isEmpty() || !is_path_inside_folder(old_path, path))
      continue;  // another move was first
    // When "/a/b" becomes "/a/c", "/a/b/x.py" becomes "/a/c/x.py".
    path = new_path->isEmpty() ? QString() : *new_path + path.mid(old_path.size());
  }
  return new_path;
}
