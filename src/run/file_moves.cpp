#include "run/file_moves.h"

#include "base/paths.h"

void FileMoves::add(const QString& old_path, const QString& new_path) {
  if (!new_path.isEmpty()) moves_.append({old_path, new_path});
}

QString FileMoves::present_path(QString path) const {
  for (const auto& [from, to] : moves_)
    if (is_path_inside_folder(from, path)) path = to + path.mid(from.size());
  return path;
}
